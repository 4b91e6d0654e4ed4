// Ombrel quits or crashes while a meeting is recorded or summarised, and goes on with it after the next start.

import { expect, test, vi } from 'vitest'
import { ombrel, useOmbrel } from './journey.ts'

// Follows one meeting through a crash, a quit and an interrupted summary. The second test ends the
// recording that the first one leaves running and expects its notes, so the two depend on their
// order.
useOmbrel()

test('after a crash or a quit, the recording is still running and unfinished notes are still there', async () => {
  // Looked up anew at each use, so it also works after a restart has loaded the page again.
  const live = ombrel.window('live')
  const notes = live.getByRole('textbox', { name: 'Notes' })
  await ombrel.page.keyboard.press('Control+m')
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  await ombrel.window().getByText('Recording now').waitFor()
  await notes.fill('Bring the dep')
  await ombrel.crash()

  // The local service outlives the application. What it hears while the application is down must
  // appear after the start.
  await ombrel.localService().say('Is this still being recorded?')
  await ombrel.start()
  await live.getByText('Is this still being recorded?').waitFor()
  expect(await notes.inputValue()).toBe('Bring the dep')

  await ombrel.quit()
  await ombrel.page.getByText('The recording goes on. To end it, start Ombrel again.').waitFor()
  await ombrel.start()
  await live.getByText('Is this still being recorded?').waitFor()
})

test('a summary that was interrupted by quitting is written after the next start', async () => {
  const { page, gateway } = ombrel
  await ombrel
    .localService()
    .say('The pilot begins in January, and Tomas writes to all depots before. '.repeat(3))
  // Set before the meeting ends, since ending it brings the request that has to hang.
  await gateway.next({ path: '/v1/', having: 'action_items', does: 'hang' })
  await ombrel.window('live').getByRole('button', { name: 'End', exact: true }).click()
  await vi.waitFor(async () => expect(await gateway.asked('/v1/claude')).not.toEqual([]))
  // Not awaited yet: quitting ends only after the question below is answered.
  const end = ombrel.quit()
  await page.getByText('Ombrel is still writing a meeting summary.').waitFor()
  await page.getByRole('button', { name: 'Quit anyway' }).click()
  await end
  expect(await page.locator('.loss').innerText()).not.toContain('goes on')

  // Prepared before the start, because the application then asks for the summary again by itself.
  await gateway.say('{"summary": "The pilot begins in January."}', 'action_items')
  await ombrel.start()
  const main = ombrel.window()
  await main.getByRole('button', { name: 'Untitled meeting' }).click()
  await main.getByText('The pilot begins in January.').waitFor()
  await main.getByText('Bring the dep').waitFor()
})
