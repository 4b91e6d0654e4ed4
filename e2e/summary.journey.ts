// The summary of a meeting: how it is written, and all that the user can do with it.

import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { ombrel, requestsWith, useOmbrel } from './journey.ts'

/** Every request for a summary contains this word. */
const SUMMARY_REQUEST = 'action_items'
/**
 * The numbers from Array.from start at 0, so the points run from "Depot 1" to "Depot 12". The
 * first test waits for the last of them, and the second edits one in the middle.
 */
const POINTS = Array.from(
  { length: 12 },
  (_, number) => `- **Depot ${number + 1}** gets its gates [@00:00]`,
).join('\n')
const POLISHED = {
  title: 'Pilot with Harborline',
  summary: `Tomas Berg offers the pilot for €16,500.\n\n## Key Discussion Points\n\n${POINTS}`,
  action_items: [{ title: 'Write the pilot plan', kind: 'open' }],
}

// The second test continues on the meeting page that the first leaves open, and expects the note
// typed there in the saved minutes.
useOmbrel()

test('a better summary replaces the quick draft, and notes that the user is writing meanwhile stay', async () => {
  const { page, gateway } = ombrel
  const main = ombrel.window()
  const live = ombrel.window('live')
  // Three requests for a summary are planned for: the first fails with 503, the second gets the
  // quick draft, and the third gets the polished summary, which is held back until the user is
  // writing notes.
  await gateway.next({ path: '/v1/claude', having: SUMMARY_REQUEST, status: 503 })
  await gateway.say('{"summary": "They talked about a pilot."}', SUMMARY_REQUEST)
  await gateway.say(JSON.stringify(POLISHED), SUMMARY_REQUEST, { held: true })

  await page.keyboard.press('Control+m')
  await ombrel.window('consent').getByRole('button', { name: 'told them' }).click()
  await main.getByText('Recording now').waitFor()
  await ombrel
    .localService()
    .say('We offer the pilot for sixteen and a half thousand euros. '.repeat(4), 'Tomas Berg')
  await live.getByRole('button', { name: 'End', exact: true }).click()
  await live.getByText('They talked about a pilot.').waitFor()
  await live.getByRole('button', { name: 'Open page' }).click()
  await live.getByRole('button', { name: 'Save & close' }).click()

  await main.getByText('Quick draft').waitFor()
  await main.getByRole('button', { name: 'Add your own notes' }).click()
  const notes = main.getByRole('textbox', { name: 'Notes' })
  await notes.fill('Bring the depot map')
  // The field is measured while the draft is shown. The polished summary is twelve points longer
  // and must not move or resize the field in which the user is writing.
  const place = await notes.boundingBox()
  // Only with the third request made is the polished answer being held. The reset then lets it go,
  // and the summary appears.
  await vi.waitFor(async () => expect(await requestsWith(SUMMARY_REQUEST)).toHaveLength(3))
  await gateway.reset()
  await main.getByText('Depot 12 gets its gates').waitFor()
  expect(await notes.boundingBox()).toEqual(place)
  await notes.press('Escape')
  await main.getByText('Bring the depot map').waitFor()
})

/**
 * Reads the summary from disk, from the first matching file in any subfolder, which is enough for
 * the one meeting made here. It throws while the file is missing or incomplete, and vi.waitFor
 * then tries again.
 */
function storedSummary(): string {
  const folder = join(ombrel.home, '.ombrel', 'data', 'note-taking')
  const file = readdirSync(folder, { recursive: true, encoding: 'utf8' }).find((name) =>
    name.endsWith('finalize.json'),
  )!
  return JSON.parse(readFileSync(join(folder, file), 'utf8')).summary
}

test('the user corrects the summary, has it written again, makes a to-do of it, copies, saves and asks about it', async () => {
  const { page, gateway, home } = ombrel
  const main = ombrel.window()
  const summary = main.getByRole('article')

  await summary.getByRole('button', { name: 'Transcript' }).first().click()
  await main.getByRole('button', { name: 'Tomas Berg', exact: true }).click()
  await main.getByLabel('Name of this speaker').fill('Tomas Bergman')
  await page.keyboard.press('Enter')
  await main.getByText('with Tomas Bergman').waitFor()
  await main.getByText('Tomas Bergman offers the pilot').waitFor()
  // The `\b` demands that the word ends after "Berg", so "Tomas Bergman" doesn't count as the old
  // name. count() doesn't wait, so the new name has to be on the screen before.
  expect(await summary.getByText(/Tomas Berg\b/).count()).toBe(0)

  const point = summary.getByText('Depot 7 gets its gates')
  await point.click()
  const editor = main.getByRole('textbox', { name: 'Summary' })
  await editor.waitFor()
  // The click on the point also put the cursor into its line, so End goes to the end of that point
  // and not of the whole summary.
  await page.keyboard.press('End')
  await page.keyboard.type(' on Friday')
  await main.getByRole('button', { name: 'Save', exact: true }).click()
  await summary.getByText('Depot 7 gets its gates on Friday').waitFor()
  // The screen may show the change before the file has it. The stored text must keep the bold
  // name, the time mark after the new words, and the next point on its own line.
  await vi.waitFor(() =>
    expect(storedSummary()).toContain('- **Depot 7** gets its gates on Friday [@00:00]\n- **Depot 8**'),
  )
  // The locator looks for part of the text, so it still finds the point with "on Friday" added.
  // Cancel must bring that text back and drop the new one.
  await point.click()
  await editor.fill('Signed on Monday.')
  await main.getByRole('button', { name: 'Cancel', exact: true }).click()
  await summary.getByText('Depot 7 gets its gates on Friday').waitFor()
  // The answer is set up before the click that requests it.
  await gateway.say(JSON.stringify({ ...POLISHED, summary: 'Written again.' }), SUMMARY_REQUEST)
  await main.getByRole('button', { name: 'Regenerate' }).click()
  await main.getByRole('button', { name: 'Replace', exact: true }).click()
  await summary.getByText('Written again.').waitFor()

  await main.getByRole('button', { name: '+ To-do' }).click()
  await main.getByRole('button', { name: 'In To-dos' }).waitFor()

  // Without these permissions, the browser would refuse to let the test read the clipboard below.
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await main.getByRole('button', { name: 'Copy minutes' }).click()
  await main.getByTitle('Copied').waitFor()
  await main.getByRole('button', { name: 'Save minutes' }).click()
  // This button is looked for in the page and not in the main window, because the dialog for
  // saving lies outside that window.
  await page.getByRole('button', { name: 'Save', exact: true }).click()
  await main.getByText('Minutes saved').waitFor()
  // This lists just the top level of the home folder, so Markdown files deeper down are not
  // mistaken for the minutes.
  const file = readdirSync(home).find((name) => name.endsWith('.md'))!
  const saved = readFileSync(join(home, file), 'utf8')
  expect(saved).toContain('Bring the depot map')
  expect(saved).toContain('Written again.')
  // The copied text is the same.
  expect(await page.evaluate<string>('navigator.clipboard.readText()')).toBe(saved)

  await gateway.say('In January.', 'When does the pilot start?')
  await page.keyboard.press('Control+j')
  await main.getByLabel('Your question').fill('When does the pilot start?')
  await page.keyboard.press('Enter')
  await main.getByRole('status').getByText('In January.').waitFor()

  await main.getByRole('button', { name: 'To-dos', exact: true }).click()
  // The button for finishing a to-do is used with the pointer over its row.
  await main.getByText('Write the pilot plan').hover()
  await main.getByRole('button', { name: 'Done', exact: true }).click()
  await main.getByRole('button', { name: 'Meetings', exact: true }).click()
  await main.getByRole('button', { name: 'Pilot with Harborline' }).click()
  // The to-do was finished in the list of to-dos, and the meeting it came from has to show that as
  // well.
  await main.getByTitle('Mark as not done').waitFor()
})
