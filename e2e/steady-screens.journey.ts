// What is on a screen stays in its place while more is loaded, and stays true while the window is open.

import { expect, test } from 'vitest'
import { makeMeetings } from '../scripts/bench/make-meetings.ts'
import { main, ombrel, useOmbrel } from './journey.ts'

/** Lets each page keep what moves in it without a key or a click of the user. */
const KEEP_MOVES = `{
  window.moves = []
  const nameOf = (node) => node?.ariaLabel ?? node?.textContent
  const keep = ({ hadRecentInput, sources }) => {
    if (!hadRecentInput) window.moves.push(...sources.map(({ node }) => nameOf(node)))
  }
  new PerformanceObserver((list) => list.getEntries().forEach(keep)).observe({ type: 'layout-shift' })
}`

useOmbrel()

test('nothing on Home moves while it loads, and an open Home tells the numbers of the new month', async () => {
  const { page } = ombrel
  const newest = Date.now() - 60 * 60_000
  makeMeetings(ombrel.home, 3, { startOf: (number) => newest - number * 60 * 60_000, haveAllSummaries: true })
  await main().locator('body').evaluate("ombrel.todos.add('Call the plumber')")
  await page.context().addInitScript(KEEP_MOVES)
  await page.clock.install()
  await page.reload()
  await main().getByText('This month: 0 transcription hours · 0 meetings').waitFor()
  await main().getByText('Call the plumber').waitFor()
  expect(await main().locator('body').evaluate('window.moves')).toEqual([])

  await ombrel.gateway.next({ path: '/v1/usage', json: { providers: { 'ombrel-note': { used: 2 } } } })
  await page.clock.fastForward('01:00:00')
  await main().getByText('This month: 0 transcription hours · 2 meetings').waitFor()
})
