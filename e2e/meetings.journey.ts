// The list of meetings: recording a new one, finding it among many, reading and deleting it.

import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeAll, expect, test } from 'vitest'
import { makeMeetings, transcript } from '../scripts/bench/make-meetings.ts'
import { ombrel, useOmbrel } from './journey.ts'

useOmbrel()
// Hooks of this kind run in the order in which they are registered. This one needs `ombrel.home`,
// so it has to stay below `useOmbrel()`.
beforeAll(async () => {
  const [newest] = makeMeetings(ombrel.home, 30)
  turnIntoVoiceNote(newest!)
})

/** Changes a meeting into a voice note, as the phone stores it. */
function turnIntoVoiceNote(id: string): void {
  const file = join(ombrel.home, '.ombrel', 'data', 'note-taking', id, 'session.json')
  const session = JSON.parse(readFileSync(file, 'utf8'))
  // The other fields of the session are kept, and just the kind and the title are replaced.
  writeFileSync(file, JSON.stringify({ ...session, kind: 'note', title: 'Idea on the train' }))
}

test('a recorded meeting appears in the list with its summary, and can be found by its words, read and deleted', async () => {
  const main = ombrel.window()
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await main.getByRole('button', { name: 'Start meeting notes' }).click()
  const title = main.getByPlaceholder('Untitled meeting')
  await title.fill('Harborline pilot')
  await title.press('Enter')
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  const stop = main.getByRole('button', { name: 'Stop recording' })
  await stop.waitFor()
  await ombrel
    .localService()
    .say('Nobody reads weekly reports, so we leave them out of the offer. '.repeat(3))
  // `times: 0` means every time: several models may be asked, and more than once.
  await ombrel.gateway.say('{"summary": "An offer without reports."}', 'action_items', { times: 0 })
  // The live window covers the button, so a real click can't reach it.
  await stop.dispatchEvent('click')
  const row = main.getByRole('listitem').filter({ hasText: 'Harborline pilot' })
  // The summary is still being made while the user moves between the views. The same locator fits
  // the rows on Home and in Meetings, so both must show the state, and the result must arrive
  // after the change of view.
  await row.getByText('summarizing…').waitFor()
  await main.getByRole('button', { name: 'Home', exact: true }).click()
  await row.getByText('summarizing…').waitFor()
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await row.getByText('An offer without reports.').waitFor()

  const rows = main.getByRole('listitem')
  await main.getByRole('radio', { name: 'Voice notes' }).click()
  await rows.filter({ hasText: 'Idea on the train' }).waitFor()
  // Of the 31 meetings, 30 made and one recorded, a single one was turned into a voice note.
  expect(await rows.count()).toBe(1)
  await main.getByRole('radio', { name: 'All' }).click()

  // The phrase occurs neither in the title nor in the summary, so the match comes from the
  // transcript. It is typed in lower case but marked as it was spoken.
  await main.getByPlaceholder('Search title, people, transcript…').fill('nobody reads')
  await row.locator('mark', { hasText: 'Nobody reads' }).waitFor()
  await row.getByRole('button', { name: 'Harborline pilot' }).click()
  await main.getByRole('article').getByText('Nobody reads', { exact: true }).first().waitFor()
  // The way back leads to the search.
  await main.getByRole('button', { name: /^Meetings \// }).click()
  // The list must still show the result with its matching words, which means that the search has
  // outlived the visit to the meeting.
  await row.getByText('Nobody reads').waitFor()
  await row.getByRole('button', { name: 'Harborline pilot' }).click()

  await main.getByRole('button', { name: 'Delete this meeting' }).click()
  await main.getByRole('button', { name: 'Delete', exact: true }).click()
  // The 30 made meetings remain after the recorded one is gone.
  await main.getByText('30 total').waitFor()
})

test('a long transcript is copied whole, though only a part of it is drawn', async () => {
  const main = ombrel.window()
  const [id] = makeMeetings(ombrel.home, 1)
  const folder = join(ombrel.home, '.ombrel', 'data', 'note-taking', id!)
  // The transcript of the new meeting is replaced by 600 numbered sentences, so that any gap or
  // change of order shows in the copy.
  writeFileSync(
    join(folder, 'transcript.md'),
    transcript(0, 600, (_, turn) => `Sentence ${turn}.`),
  )
  await ombrel.goTo('Home')
  await ombrel.goTo('Meetings')
  await main.getByRole('button', { name: 'Design sync 0' }).click()
  await main.locator('#meeting-transcript').getByRole('button', { name: 'Transcript', exact: true }).click()
  const line = main.getByText('Sentence 3.', { exact: true })
  // The click puts the user into the transcript, so that the keys for selecting all apply there.
  await line.click()
  // Fewer than 100 of the 600 sentences are in the page. The browser's own copy could yield no
  // more than those, so the rest has to come from the application.
  expect(await main.getByText(/^Sentence \d+\.$/).count()).toBeLessThan(100)

  // The browser lets a page read the clipboard only with this permission.
  await ombrel.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await ombrel.page.keyboard.press('ControlOrMeta+a')
  await ombrel.page.keyboard.press('ControlOrMeta+c')
  const copied = await ombrel.page.evaluate<string>('navigator.clipboard.readText()')
  // The numbers have to run from 0 to 599, each once and in order.
  expect(copied.match(/Sentence \d+\./g)).toEqual(
    Array.from({ length: 600 }, (_, turn) => `Sentence ${turn}.`),
  )
})
