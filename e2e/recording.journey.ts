// A running meeting: how a recording starts, and what the live window offers meanwhile.

import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { listConversations } from '../stand-ins/conversations.ts'
import { ombrel, useOmbrel } from './journey.ts'

/**
 * Runs meetings against a local service that plays a known conversation. The tests form a chain:
 * the first leaves a recording running, the second watches it until the silence after the last
 * words, the third kills the service under it, and the fourth begins a new meeting and follows it
 * to its reminders. Running one alone, or in another order, breaks what the next one expects. The
 * clock is set back and corrected within the second test.
 */
const CONVERSATION = '7-first-call-brightwater'
/**
 * Once this line is in the transcript, the whole conversation has been heard.
 */
const LAST_WORDS = listConversations()
  .find(({ id }) => id === CONVERSATION)!
  .utterances.at(-1)!.text

/**
 * Has neither a promise nor a question, so it only makes the meeting long enough for a summary: 38
 * words.
 */
const ENOUGH_WORDS =
  'The office has two floors with large windows, a small kitchen and a garden behind the house. The upper floor is quiet, and the lower one has a room for visitors and a wide door to the street.'

/** Keeps the words of each line that is added to the transcript, without the time and the speaker before them. */
const KEEP_ADDED_LINES = `{
  window.addedLines = []
  const keep = (changes) => {
    const rows = changes.flatMap(({ addedNodes }) => [...addedNodes]).filter((node) => node.dataset?.row)
    const wordsOf = (row) => [...row.querySelector('p').childNodes].find(({ nodeType }) => nodeType === 3).data
    window.addedLines.push(...rows.map(wordsOf))
  }
  new MutationObserver(keep).observe(document.querySelector('[role=log]'), { subtree: true, childList: true })
}`

// The late clock is what setClockBack and skipFiveMinutes need.
useOmbrel({ hasLateClock: true, conversation: CONVERSATION })

test('a recording starts from Home, from Meetings and with Control+M, the first time only after a reminder to tell everyone', async () => {
  const { page } = ombrel
  const main = ombrel.window()
  const liveWindow = page.locator('iframe[data-route="live"]')
  const reminder = page.locator('iframe[data-route="consent"]')
  // Must be exact: otherwise "Start meeting notes" would match as well.
  const begin = main.getByRole('button', { name: 'Start meeting', exact: true })

  await main.getByRole('button', { name: 'Start meeting notes' }).first().click()
  await begin.click()
  await ombrel.window('consent').getByText('tell everyone').waitFor()
  // Closing the reminder is no confirmation. The next attempt must show it again.
  await page.keyboard.press('Escape')
  await reminder.waitFor({ state: 'hidden' })
  await begin.click()
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  await main.getByText('Recording now').waitFor()
  // The first of the steps for new users is only done when the recording has ended.
  const step = main.getByRole('button', { name: 'Record a two-minute test' })
  // A step that was ticked off too early would need a moment to show it, and isEnabled looks only
  // once.
  await page.waitForTimeout(500)
  expect(await step.isEnabled()).toBe(true)
  await main.getByRole('button', { name: 'Stop', exact: true }).click()
  await main.getByRole('button', { name: 'Record a two-minute test', disabled: true }).waitFor()
  await liveWindow.waitFor({ state: 'hidden' })

  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await main.getByText('1 total').waitFor()
  await main.getByRole('button', { name: 'Start meeting notes' }).click()
  // No reminder is answered from here on: the live window must open directly.
  await begin.click()
  await liveWindow.waitFor()
  const live = ombrel.window('live')
  await live.getByRole('heading', { name: 'Untitled meeting' }).waitFor()
  await live.getByRole('button', { name: 'End', exact: true }).click()
  await live.getByRole('button', { name: 'Save & close' }).waitFor()
  // The service answers here, but with an error, and its text must reach the user. The meeting
  // that has just ended is still open in the live window and can still be saved afterwards.
  await ombrel.localService().answerTool('start_session', { error: 'No space is left on this disk.' })
  await page.keyboard.press('Control+m')
  await live.getByRole('alert').getByText('No space is left').waitFor()
  await live.getByRole('button', { name: 'Save & close' }).click()
  await liveWindow.waitFor({ state: 'hidden' })

  // What is typed while a recording starts stays in view when the start fails, and goes to the next recording.
  await ombrel.localService().next({ path: '/mcp', having: '"start_session"', delayMs: 2000, does: 'reset' })
  await page.keyboard.press('Control+m')
  const notes = live.getByRole('textbox', { name: 'Notes' })
  // The failure comes only after two seconds, which leaves time to type these words before it.
  await notes.fill('Ask for the price')
  await live.getByText("Recording didn't start").waitFor()
  expect(await notes.inputValue()).toBe('Ask for the price')
  await live.getByRole('button', { name: 'Close', exact: true }).click()
  await liveWindow.waitFor({ state: 'hidden' })

  await page.keyboard.press('Control+m')
  await liveWindow.waitFor()
  expect(await reminder.isVisible()).toBe(false)
  // Polled, as the notes may be filled in a moment after the window is shown.
  await expect.poll(() => notes.inputValue()).toBe('Ask for the price')
})

test('the live window shows the transcript, keeps notes and pictures, and reports a lost local service and silence', async () => {
  const { page } = ombrel
  const live = ombrel.window('live')
  await live.locator('[aria-live] p').getByText('…').waitFor()
  // Not earlier: a recording that begins five minutes off looks like one that was forgotten.
  ombrel.setClockBack()

  const notes = live.getByRole('textbox', { name: 'Notes' })
  await notes.fill('Ask for the floor plan')
  await copyPicture()
  await notes.press('Control+v')
  const picture = live.getByRole('button', { name: 'Show the picture' })
  await picture.waitFor()
  // After a reload, the notes and the picture can't come from the page's own memory.
  await page.reload()
  await picture.waitFor()
  expect(await notes.inputValue()).toBe('Ask for the floor plan')
  const log = live.getByRole('log')
  // Installed after the reload, which would have dropped both the observer and its list.
  await log.evaluate(KEEP_ADDED_LINES)

  const localService = ombrel.localService()
  // The service itself lives on, but connections to it break until reset is called. The warning
  // must then go away without a click.
  await localService.next({ path: '/', does: 'reset', times: 0 })
  const loss = live.getByText('this recording may have stopped')
  await loss.waitFor()
  await localService.reset()
  await loss.waitFor({ state: 'hidden' })

  await live.getByText(LAST_WORDS).waitFor()
  for (const name of ['Owen Tully:', 'Maya Lindqvist:']) await live.getByText(name).first().waitFor()
  // Screen readers read each added line, and the names of speakers become known a moment after their words.
  const added: string[] = await log.evaluate('window.addedLines')
  // Without this, an empty list would pass the next check.
  expect(added.length).toBeGreaterThan(0)
  // A set drops repeats: ['a', 'b', 'a'] becomes ['a', 'b'] and differs. A line that is added anew
  // when its speaker becomes known would be read out twice.
  expect(added).toEqual([...new Set(added)])
  // Only after the last words, since a line that is spoken later would end the silence.
  ombrel.skipFiveMinutes()
  // Matches from 3:59 down to 2:00, so it doesn't matter whether the countdown is first seen at
  // 3:00 or at 2:59.
  const countdown = live.getByText(/No one has spoken for 5 minutes — wrapping up in [23]:/)
  await countdown.waitFor()
  await live.getByRole('button', { name: 'Keep recording' }).click()
  await countdown.waitFor({ state: 'hidden' })
})

test('when the local service crashes during a meeting, one click restarts it', async () => {
  const main = ombrel.window()
  // The restart brings a new process, so later steps ask for localService() again instead of
  // keeping this one.
  process.kill(ombrel.localService().pid, 'SIGKILL')
  await main.getByText('Recording may have stopped').waitFor()
  await main.getByRole('button', { name: 'Restart background service' }).click()
  await main.getByText('Ready when you are').waitFor()
})

test('one click turns a promise into a reminder, an answer shows its source, and the chat tells what the meeting has brought', async () => {
  const main = ombrel.window()
  const live = ombrel.window('live')
  await ombrel.page.keyboard.press('Control+m')
  await main.getByText('Recording now').waitFor()
  // Said into the microphone, a promise becomes a card. The question further down is said without
  // 'mic' and gets an Answer button.
  await ombrel.localService().say("I'll send Helen the floor plan tomorrow.", 'mic')
  const card = live.getByRole('listitem').filter({ hasText: 'Send Helen the floor plan' })
  await card.getByRole('button', { name: 'Remind me' }).click()
  await card.getByText('Reminder set').waitFor()

  // Sixty repeats make an answer of more than a thousand letters, enough to press against the
  // field. Its last line names the source, which is shown as a button.
  await ombrel.gateway.say(`${'It is on its way. '.repeat(60)}\nSOURCES: 59:00`, 'QUESTION: ')
  const field = live.getByRole('textbox', { name: 'Ask Ombrel' })
  await field.fill('Where is the floor plan?')
  await field.press('Enter')
  const source = live.getByRole('button', { name: /^↗/ })
  await source.waitFor()
  // Boxes are measured from the top left of the whole page, also inside a frame, so a field can be
  // compared with the frame around it: 700 down and 40 high gives 740. There is no box for
  // something invisible, so wait for the thing first.
  const bottomOf = async (thing: Locator) => {
    const { y, height } = (await thing.boundingBox())!
    return y + height
  }
  // A long answer must not push the field out of the window.
  expect(await bottomOf(field)).toBeLessThan(await bottomOf(ombrel.page.locator('iframe[data-route="live"]')))
  // Nor may it cover a suggestion, which goes away after a while.
  await ombrel.localService().say("I'll call the plumber on Monday at ten.", 'mic')
  const later = live.getByRole('listitem').filter({ hasText: 'Call the plumber' })
  await later.waitFor()
  expect(await bottomOf(later)).toBeLessThan((await field.boundingBox())!.y)
  // Hidden first, so that the click on the source has to bring the transcript back.
  await live.getByRole('button', { name: 'Hide transcript' }).click()
  await source.click()
  await live.getByRole('region', { name: 'Transcript' }).getByText("I'll send Helen").waitFor()
  await source.press('Escape')
  await source.waitFor({ state: 'detached' })

  await ombrel.localService().say('Does the kitchen have a window?')
  // Earlier questions may have a button too; the last one belongs to the newest.
  const answer = live.getByRole('button', { name: 'Answer', exact: true }).last()
  await answer.press('Enter')
  const reply = live.getByRole('region', { name: 'Ombrel Assisted Answer' })
  await reply.waitFor()
  await answer.press('Escape')
  await reply.waitFor({ state: 'detached' })

  // A meeting in which hardly anything was said gets no summary, and the conversation may have only begun.
  await ombrel.localService().say(ENOUGH_WORDS)
  await live.getByRole('button', { name: 'End', exact: true }).click()
  await live.getByRole('button', { name: 'Copy', exact: true }).waitFor()
  await live.getByRole('button', { name: 'Save & close' }).click()
  // The earlier meetings may have left such a message as well.
  await main.getByText('Meeting wrapped up:').last().waitFor()
  await main.getByRole('button', { name: 'To-dos', exact: true }).click()
  await main.getByRole('region', { name: 'Reminders' }).getByText('Send Helen the floor plan').waitFor()
})

/**
 * Puts a black picture of 40 by 30 on the clipboard, as a PNG, which is what convertToBlob makes
 * by default. The script returns a promise that evaluate waits for, so the caller can paste right
 * away.
 */
async function copyPicture(): Promise<void> {
  await ombrel.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await ombrel.page.evaluate(`(async () => {
    const canvas = new OffscreenCanvas(40, 30)
    canvas.getContext('2d').fillRect(0, 0, 40, 30)
    const picture = await canvas.convertToBlob()
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': picture })])
  })()`)
}
