// Ombrel runs for weeks, so whatever each use left behind would pile up.

import { expect, test } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

const USES = 12
/** Each use takes seconds on a busy machine. */
const TIMEOUT_MS = 5 * 60_000
const VIEWS = ['Chat', 'To-dos', 'Meetings', 'Dictation', 'Knowledge', 'Home']

useOmbrel({ countsOpen: true })

/** Everything that is made is deleted again, so that only what was forgotten stays. */
const USE = `(async () => {
  const until = async (isSo) => {
    while (!(await isSo())) await new Promise((later) => setTimeout(later, 20))
  }
  const todo = await ombrel.todos.add('Call Lena')
  await ombrel.todos.delete(todo.id)

  const relPath = await ombrel.wiki.newPage({ wiki: 'default', title: 'Harborline' })
  await ombrel.wiki.rename({ wiki: 'default', relPath, title: 'Harborline pilot' })
  await ombrel.wiki.search({ query: 'pilot' })
  await ombrel.wiki.delete({ wiki: 'default', relPath })

  await ombrel.bot.send({ text: 'What is the capital of France?' })
  await until(async () => !(await ombrel.bot.running()))
  await ombrel.bot.clear()

  await ombrel.dictation.trigger('fix')
  await until(async () => (await ombrel.dictation.state()).phase === 'listening')
  await ombrel.dictation.cancel()
  await until(async () => (await ombrel.dictation.state()).phase === 'hidden')

  const { sessionId } = await ombrel.recording.start({})
  await ombrel.recording.stop(sessionId)
  await until(async () => !(await ombrel.recording.active()))
  await ombrel.live.close()
  await ombrel.meetings.delete(sessionId)
})()`

async function use(): Promise<void> {
  await ombrel.window().locator('body').evaluate(USE)
  for (const view of VIEWS) await ombrel.goTo(view)
}

test('no timer, process, connection or file stays after each use', { timeout: TIMEOUT_MS }, async () => {
  await ombrel
    .window()
    .locator('body')
    .evaluate('ombrel.settings.setRecordingConsent({ consentNotice: false })')
  for (let count = 0; count < 3; count++) await use()
  const before = await ombrel.countOpen()
  for (let count = 0; count < USES; count++) await use()
  const whatHasGrown = async () => {
    const after = await ombrel.countOpen()
    return Object.entries(after).filter(([kind, count]) => count - (before[kind] ?? 0) >= USES)
  }
  // A question leaves timers that limit it, which end by themselves within seconds.
  await expect.poll(whatHasGrown, { timeout: 40_000, interval: 2000 }).toEqual([])
})
