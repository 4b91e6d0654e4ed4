// What Ombrel says by itself: a promise comes up when it is due, and the user answers with one click.

import { afterAll, expect, test, vi } from 'vitest'
import { dayOf } from '../src/shared/dates/days.ts'
import { openLoop } from '../src/testing/open-loop.ts'
import { storeMeeting, writeData } from '../src/testing/stored-meeting.ts'
import { ombrel, useOmbrel } from './journey.ts'

// Otherwise nothing would come up at night, while nobody touches the mouse, or within five minutes after the start.
vi.stubEnv('OMBREL_FOLLOWUPS_NOW', '1')
afterAll(() => void vi.unstubAllEnvs())
useOmbrel()

const MINUTE_MS = 60_000
const setting = (name: string) => ombrel.window().getByRole('switch', { name })

/** Restarts Ombrel, and returns how often the chat has a text after there was time to say it once more. */
async function countAfterRestart(text: string): Promise<number> {
  await ombrel.quit()
  await ombrel.start()
  await ombrel.goTo('Chat')
  await ombrel.page.waitForTimeout(5000)
  return ombrel.window().getByText(text).count()
}

test('a promise comes up when it is due, is answered with a chip, and does not come back', async () => {
  const main = ombrel.window()
  await ombrel.goTo('Settings')
  await setting("Bring up what's still open").click()
  await setting('Look for it in your mail too').waitFor()
  const found = new Date(Date.now() - 60 * MINUTE_MS).toISOString()
  const loop = openLoop(found, { snoozedUntil: Date.now() - MINUTE_MS })
  writeData('bot/follow-ups.json', JSON.stringify({ loops: [loop] }))
  await ombrel.quit()
  await ombrel.start()
  await ombrel.goTo('Chat')
  await main.getByText('Send Lena the contract').waitFor()
  await main.getByRole('button', { name: 'Done' }).click()
  await main.getByText("Got it — marked it done. I won't bring it up again.").waitFor()
  await main.locator('textarea:focus').waitFor()

  expect(await countAfterRestart('Send Lena the contract')).toBe(1)
})

test('the weekly message has the true numbers of the week, as Home has them, and comes once', async () => {
  const main = ombrel.window()
  await ombrel.quit()
  const started_at = new Date(Date.now() - 24 * 60 * MINUTE_MS).toISOString()
  const summary = { summary: 'Talked.', actionItems: ['Book the room'], waitingOn: ['Jonas: the price list'] }
  storeMeeting(
    `${started_at.slice(0, 10)}/0900_budget`,
    { title: 'Budget', started_at, ended_at: started_at },
    { 'finalize.json': summary },
  )
  writeData('bot/digest.json', {})
  await ombrel.start()
  await main.getByText('This week your Knowledge grew by 1 meeting.').waitFor()
  await ombrel.goTo('Chat')
  // It comes 20 seconds after the start.
  await main.getByText('📬 Weekly digest').waitFor({ timeout: 40_000 })
  await main.getByText('Your week: 1 meeting', { exact: true }).waitFor()
  await main.getByText('Jonas: the price list').waitFor()

  expect(await countAfterRestart('📬 Weekly digest')).toBe(1)
})

test("yesterday's review arrives in the morning, and once", async () => {
  const main = ombrel.window()
  await ombrel.quit()
  const question = { kind: 'follow-up', q: 'Did Lena answer?', why: 'she was asked', plan: 'chat' }
  const pending = {
    day: dayOf(Date.now() - 24 * 60 * MINUTE_MS),
    message: '**1. Did Lena answer?**\nNot yet.\n>>> Write to Lena',
    imported: [{ title: 'The blue logo', relPath: 'raw/doc/the-blue-logo.md' }],
    questions: [question],
  }
  writeData('bot/heartbeat.json', { pending })
  await ombrel.start()
  // The main window is in front, but shows Home.
  await ombrel.window('banner').getByRole('button', { name: 'Open in Chat' }).click()
  await main.getByText('saved 1 note to Knowledge: “The blue logo”').waitFor()
  await main.getByText('One thing worth a look:').waitFor()
  await main.getByRole('button', { name: 'Write to Lena' }).waitFor()

  expect(await countAfterRestart('One thing worth a look:')).toBe(1)
})
