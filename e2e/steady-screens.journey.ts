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

// The order of the tests matters. The first installs the clock that the second moves forward, and
// the second starts the recording into which the third speaks.
useOmbrel()

test('nothing on Home moves while it loads, and an open Home tells the numbers of the new month', async () => {
  const { page } = ombrel
  // 60 * 60_000 milliseconds are one hour. The meetings start an hour apart, and none of them less
  // than an hour ago.
  const newest = Date.now() - 60 * 60_000
  makeMeetings(ombrel.home, 3, { startOf: (number) => newest - number * 60 * 60_000, haveAllSummaries: true })
  await main().locator('body').evaluate("ombrel.todos.add('Call the plumber')")
  // An init script runs in a new document before the scripts of the page, so it has to be added
  // before the reload to catch moves during loading. The clock is installed before it for the same
  // reason.
  await page.context().addInitScript(KEEP_MOVES)
  await page.clock.install()
  await page.reload()
  await main().getByText('This month: 0 transcription hours · 0 meetings').waitFor()
  await main().getByText('Call the plumber').waitFor()
  // Both texts above are waited for first, since a check before they arrive would miss the moves
  // they cause. The list holds names, so a failure tells what moved.
  expect(await main().locator('body').evaluate('window.moves')).toEqual([])

  const json = { providers: { 'ombrel-note': { used: 2 } } }
  await ombrel.gateway.next({ path: '/v1/usage', json, times: 0 })
  // Nobody reloads or clicks here. An hour passes on the installed clock, and the open Home has to
  // fetch the new numbers by itself.
  await page.clock.fastForward('01:00:00')
  await main().getByText('This month: 0 transcription hours · 2 meetings').waitFor()
})

test('the notes of a meeting stay where they are when a reminder appears and goes away', async () => {
  const { page } = ombrel
  const live = ombrel.window('live')
  await page.keyboard.press('Control+m')
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  const reminder = live.getByText("Ombrel doesn't tell the others")
  await reminder.waitFor()
  // The reminder goes away after some time, which the installed clock skips instead of making the
  // test wait.
  await page.clock.fastForward(10_000)
  await reminder.waitFor({ state: 'detached' })
  // Other things may move when the reminder comes and goes. Just the notes have to stay.
  expect(await live.locator('body').evaluate('window.moves')).not.toContain('Notes')
})

test('while an answer is open, only the newest suggestion takes room from it', async () => {
  const live = ombrel.window('live')
  const suggestions = live.getByRole('list', { name: 'Suggestions' }).getByRole('listitem')
  await ombrel.localService().say("I'll send Helen the floor plan tomorrow.", 'mic')
  await suggestions.first().waitFor()
  await ombrel.localService().say("I'll call the plumber on Monday at ten.", 'mic')
  // Both suggestions must be there before the question, or a single one afterwards would prove
  // nothing.
  await suggestions.nth(1).waitFor()
  await live.getByRole('textbox', { name: 'Ask Ombrel' }).fill('Where is the floor plan?')
  await ombrel.page.keyboard.press('Enter')
  // The list shrinks some time after Enter, so this asks repeatedly until the later suggestion
  // alone is left. Escape closes the answer and brings the other one back.
  await expect.poll(() => suggestions.allInnerTexts()).toEqual([expect.stringContaining('plumber')])
  await ombrel.page.keyboard.press('Escape')
  await suggestions.nth(1).waitFor()
})

test('a page of Knowledge that is read slowly appears all at once', async () => {
  const title = 'What the eleven depots of Harborline along the coast need before the winter'
  const body = main().locator('body')
  // The title is put between single quotes in this code, so it must not contain an apostrophe.
  await body.evaluate(`ombrel.wiki.newPage({ wiki: 'default', title: '${title}' })`)
  await ombrel.goTo('Knowledge')
  const row = main().getByRole('button', { name: title })
  await row.waitFor()
  // From here on, reading a page waits until the test calls answerSlowly(). The list of moves is
  // emptied too, so that it covers the opening of this page and nothing before.
  await body.evaluate(`{
    const { read } = ombrel.wiki
    ombrel.wiki.read = (place) => new Promise((answer) => { window.answerSlowly = () => answer(read(place)) })
    window.moves = []
  }`)
  // Moves after a real click would be excused.
  await row.dispatchEvent('click')
  await main().getByRole('heading', { name: title }).waitFor()
  // The heading and "Loading…" are there while the text is held back. When it arrives, it must not
  // push anything away.
  await main().getByText('Loading…').waitFor()
  await body.evaluate('window.answerSlowly()')
  await main().getByRole('button', { name: 'Properties' }).waitFor()
  expect(await body.evaluate('window.moves')).toEqual([])
})
