import { expect, test } from 'vitest'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { changeLedger, readLedger } from '../followups/ledger.ts'
import { mergeLoops } from '../followups/merge-loops.ts'
import { getMeeting } from '../meetings/meeting-store.ts'
import { renameSpeaker } from '../meetings/rename-speaker.ts'
import { addActionTodo, getActionPicks } from '../tasks/action-items.ts'
import { addTodo, listTodos, updateTodoText } from '../tasks/todos.ts'
import { connectRooms } from './connect-rooms.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] } })
connectRooms()

const ID = '2026-03-02/09-00-00_sync'
const OTHER = '2026-03-02/11-00-00_talk'

function addLoop(meetingId: string): void {
  // The key names the meeting, which is what ties the matter to it; the two matters otherwise
  // differ only in their text.
  const evidence = { key: `meeting:${meetingId}`, label: 'a meeting', at: 1 }
  const matter = { kind: 'waiting', origin: 'explicit', stakes: 2, confidence: 1 } as const
  const loop = { ...matter, what: `Tomas owes the quote of ${meetingId}`, who: ['Tomas'], evidence }
  changeLedger(({ loops }) => void mergeLoops(loops, [loop], Date.now()))
}

test('a corrected name of a speaker is used in all that came of the meeting, until it is taken back', async () => {
  // The items cover a name within a sentence with a time mark, a longer name that begins with the
  // same word, a bare name, and a name before a colon.
  const summary = {
    summary: 'We met.',
    actionItems: ['Ask Tomas for the price [@00:02]', 'Send Tomas Lee the plan', 'Pay Tomas'],
    waitingOn: ['Tomas: the quote'],
  }
  // "Tomas Lee" is a speaker of his own here, so his name must survive the renaming of "Tomas".
  const transcript = ['Tomas', 'Tomas Lee'].map((name) => `## ${name}  _(00:01 – 00:04)_\n\nHi\n`).join('\n')
  for (const id of [ID, OTHER])
    storeMeeting(id, {}, { 'finalize.json': summary, 'transcript.md': transcript })
  const { actionItems, waitingOn } = summary
  for (const item of [...actionItems, ...waitingOn]) await addActionTodo(ID, itemKey(item))
  await addActionTodo(OTHER, itemKey('Pay Tomas'))
  addTodo('Call Tomas', 'manual')
  const own = listTodos().find(({ text }) => text === 'Pay Tomas')!
  updateTodoText(own.id, 'Pay Tomas, and his brother')
  for (const id of [ID, OTHER]) addLoop(id)
  const texts = () => listTodos().map(({ text }) => text)
  // Gives the first word of the text and then the people, so "Tomas owes the quote of …" becomes
  // `['Tomas', 'Tomas']` and shows whether both were changed.
  const loops = () => readLedger().loops.map(({ what, who }) => [what.split(' ')[0], ...who!])
  const before = texts()

  await renameSpeaker(ID, 'Tomas', 'Sandra')
  expect(texts()).toEqual([
    'Ask Sandra for the price',
    'Send Tomas Lee the plan',
    'Pay Tomas, and his brother',
    'Sandra: the quote',
    'Pay Tomas',
    'Call Tomas',
  ])
  expect(loops()).toEqual([
    ['Sandra', 'Sandra'],
    ['Tomas', 'Tomas'],
  ])
  const meeting = await getMeeting(ID)
  // Picks are stored under a key made from the item's text. That text has changed, so the picks
  // must have moved to the new keys, or the items would look as if they had never been added.
  const keys = [...meeting!.actionItems, ...meeting!.waitingOn].map(itemKey)
  expect(Object.keys(getActionPicks(ID).todos).sort()).toEqual(keys.sort())

  await renameSpeaker(ID, 'Sandra', 'Tomas')
  expect(texts()).toEqual(before)
  expect(loops()).toEqual([
    ['Tomas', 'Tomas'],
    ['Tomas', 'Tomas'],
  ])
})
