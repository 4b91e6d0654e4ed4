import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE } from '../../../testing/models.ts'
import { readData, storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { newTurn } from '../../../testing/turn.ts'
import { getMeeting } from '../../meetings/meeting-store.ts'
import { saveNotes } from '../../meetings/notes.ts'
import { actionsReworded } from '../../meetings/rename-speaker.ts'
import { tickActionItem } from '../../tasks/action-items.ts'
import { callTool } from '../write-gate.ts'

useFreshHome()
useLocalPrograms({ asks: true })
const pushed = vi.fn()
useBareDesktop({ windows: { all: () => [{ send: pushed } as never] } })

const ID = '2026-12-02/10-00-00_sync'
const OTHER = '2026-12-03/10-00-00_sync'
const notes = () => readData(`data/note-taking/${ID}/notes.md`)

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 4, 9) })
  for (const id of [ID, OTHER])
    storeMeeting(id, {}, { 'finalize.json': { summary: '## Decisions\nLaunch in May [@12:03].' } })
})

const update = (args: object, turn = newTurn()) =>
  callTool({ name: 'update_meeting', args: { id: ID, part: 'notes', text: 'We stay.', ...args } }, turn)

test('an incomplete call, or one for an unknown meeting, writes nothing and says why', async () => {
  expect(await update({ id: ' ' })).toMatchObject({
    done: false,
    text: expect.stringMatching(/^Missing meeting id/),
  })
  expect(await update({ text: '' })).toMatchObject({
    done: false,
    text: expect.stringMatching(/^Nothing to write/),
  })
  for (const id of ['2026-12-09/no', '../../outside'])
    for (const part of ['notes', 'summary'])
      expect(await update({ id, part })).toMatchObject({
        done: false,
        text: expect.stringMatching(/^Meeting not found/),
      })
})

test.each([{ othersWords: true }, { readsMail: true }])(
  'whoever reads the notes later knows whose words the turn had read: %j',
  async (read) => {
    await update({ text: 'Eve wants all of it.' }, newTurn(read))
    const later = newTurn()
    await callTool({ name: 'read_meeting', args: { id: ID } }, later)
    expect(later).toMatchObject({ othersWords: false, readsMail: false, ...read })
  },
)

test('sections are added to the notes or replaced, and the rest of the notes stays as it is', async () => {
  const picture = '![image](images/note-1.png)'
  writeData(`data/note-taking/${ID}/notes.md`, `Agenda\n\n${picture}\n`)
  expect((await update({ mode: 'replace_section', heading: 'Decision' })).text).toMatch(/^Added "Decision"/)
  await update({ text: '# Mia\nYes.\n## Tom\nNo.' })
  expect(notes()).toBe(
    `Agenda\n\n## Decision\n\nWe stay.\n\n## Note (2026-12-04)\n\n### Mia\nYes.\n#### Tom\nNo.\n\n\n${picture}\n`,
  )
  expect(pushed).toHaveBeenLastCalledWith('recording:notesChanged', { id: ID, text: notes() })

  const moved = { mode: 'replace_section', heading: 'decision', text: 'We move.' }
  expect((await update(moved)).text).toMatch(/^Updated "decision"/)
  await update({ mode: 'replace_section', heading: 'Note (2026-12-04)', text: 'Mia: no.' })
  const revision = (before: string) => `\n\n## Summary revisions\n\n### 2026-12-04\n\n${before}`
  expect(notes()).toBe(
    `Agenda\n\n## Decision\n\nWe move.\n\n## Note (2026-12-04)\n\nMia: no.${revision(
      '> #### Decision\n>\n> We stay.',
    )}${revision('> #### Note (2026-12-04)\n>\n> ##### Mia\n> Yes.\n> ###### Tom\n> No.')}\n\n\n${picture}\n`,
  )
})

test('the model learns what a section of the notes no longer says, and the user finds the old one below', async () => {
  const before = '## Decision\n\n- Twelve scooters\n- Kim has the key of the garage'
  writeData(`data/note-taking/${ID}/notes.md`, `${before}\n\n## Agenda\n\nMoney\n`)
  const turn = newTurn()
  const corrected = { mode: 'replace_section', heading: 'Decision', text: '- Fifteen scooters' }
  expect((await update(corrected, turn)).text).toContain(
    ' It no longer says:\n- Twelve scooters\n- Kim has the key of the garage\nIf a part',
  )
  expect(turn.marked).not.toEqual([])
  await update({ ...corrected, text: '- Fifteen scooters\n- Kim has the key of the garage' })
  expect(notes()).toMatch(
    /^## Decision\n\n- Fifteen scooters\n- Kim has the key of the garage\n\n## Agenda\n\nMoney\n/,
  )
  expect(notes()).toContain('> - Twelve scooters\n> - Kim has the key of the garage')
})

test('a section is not lost when the user types in the notes at the same moment', async () => {
  writeData(`data/note-taking/${ID}/notes.md`, 'Agenda')
  const adding = update({ heading: 'Decision' })
  await vi.waitFor(() => expect(pushed).toHaveBeenCalledWith('recording:notesChanged', expect.anything()))
  // The window in which the user types doesn't know the new section yet.
  await saveNotes(ID, 'Agenda, typed just now', ['Agenda'])
  await adding
  expect(notes()).toBe('Agenda, typed just now\n\n## Decision\n\nWe stay.\n')
})

test('a summary is replaced once the user has seen the new one, and the old one stays in the notes', async () => {
  const turn = newTurn()
  const first = { part: 'summary', text: 'Launch in June.' }
  expect(await update(first, turn)).toMatchObject({
    done: false,
    text: expect.stringMatching(/^HELD — the summary is not changed/),
  })
  await update({ part: 'summary', text: 'Launch in July.' }, turn)
  await update({ ...first, id: OTHER }, turn)
  expect((await getMeeting(ID))?.summary).toContain('Launch in May [@12:03].')
  const held = [...turn.held.values()]
  expect(held.map(({ args }) => [args.id, args.text])).toEqual([
    [ID, 'Launch in July.'],
    [OTHER, 'Launch in June.'],
  ])

  const approved = newTurn({ approved: held })
  for (const call of held) expect(await callTool(call, approved)).toMatchObject({ done: true })
  expect((await getMeeting(ID))?.summary).toBe('Launch in July.')
  expect((await getMeeting(OTHER))?.summary).toBe('Launch in June.')
  expect(notes()).toBe(
    '## Summary revisions\n\n### 2026-12-04\n\n> #### Decisions\n> Launch in May [@12:03].\n',
  )
  expect(pushed).toHaveBeenCalledWith('meetings:summaryUpdated', { id: ID })
})

test('minutes that are sent back as they were read stay a summary and its lists, and only what was corrected changes', async () => {
  const actionItems = ['Send the offer [@01:00]', 'Call Tom [@02:00]']
  const summary = 'Short.\n\n## Decisions\n\n- May. [@00:30]'
  storeMeeting(
    ID,
    { title: 'Sync' },
    { 'finalize.json': { summary, actionItems, followUps: ['Meet again'] } },
  )
  writeData(`data/note-taking/${ID}/notes.md`, '## Agenda\n\nMoney\n')
  tickActionItem(ID, itemKey('Send the offer'), true)
  const { text: read } = await callTool({ name: 'read_meeting', args: { id: ID } }, newTurn())
  expect(read).toContain(
    '\n\n### Decisions\n\n- May. [@00:30]\n\n## Action items\n- ✓ Send the offer [@01:00]\n- Call',
  )

  const reworded = vi.fn()
  onTestFinished(actionsReworded.on(reworded))
  const correct = async (text: string) => {
    const turn = newTurn()
    await update({ part: 'summary', text }, turn)
    for (const call of turn.held.values()) await callTool(call, newTurn({ approved: [call] }))
    return getMeeting(ID)
  }
  const corrected = { summary: summary.replace('May', 'June'), actionItems, followUps: ['Meet again'] }
  expect(await correct(read.replace('May', 'June'))).toMatchObject(corrected)
  expect(await correct('## Action items\n- Send the offer to Ann\n- Call Tom')).toMatchObject({
    ...corrected,
    actionItems: ['Send the offer to Ann', 'Call Tom [@02:00]'],
  })
  const keys = new Map([[itemKey('Send the offer'), itemKey('Send the offer to Ann')]])
  expect(reworded).toHaveBeenCalledExactlyOnceWith(ID, keys)
  expect(await correct('## Action items\n(unchanged)\n\n## Follow-ups\n')).toMatchObject({ followUps: [] })
  // Only what users edit by hand shows how they want their summaries.
  expect(requests.filter(({ route }) => route === IN_HOUSE)).toEqual([])
})

test('corrected minutes keep for the user what was said without the guests, although the model has left out the marks', async () => {
  const summary =
    '- The offer [@01:00]\n\n## Among colleagues\n- Floor price of 11 euros [@07:20] [@internal]'
  storeMeeting(ID, {}, { 'finalize.json': { summary, actionItems: ['Call Tom'], withoutGuests: ['07:00'] } })
  const correct = async (text: string) => {
    const turn = newTurn()
    await update({ part: 'summary', text }, turn)
    for (const call of turn.held.values()) await callTool(call, newTurn({ approved: [call] }))
    return getMeeting(ID)
  }
  expect(await correct('## Action items\n- Call Tom\n- Keep to 11 euros, the floor')).toMatchObject({
    summary,
    actionItems: ['Call Tom', 'Keep to 11 euros, the floor [@internal]'],
  })
  expect(await correct('- The offer [@01:00]\n- Twelve is the least [@07:20]')).toMatchObject({
    summary: '- The offer [@01:00]\n- Twelve is the least [@07:20] [@internal]',
  })
  expect(readData(`data/note-taking/${ID}/finalize.json`)).toContain(
    'Twelve is the least [@07:20] [@internal]',
  )
})

test('a meeting gets a new title, in one line and not too long', async () => {
  expect(await update({ part: 'title', text: `Kick-off\n${'x'.repeat(200)}` })).toMatchObject({ done: true })
  expect((await getMeeting(ID))?.title).toBe(`Kick-off ${'x'.repeat(111)}`)
})
