// What the model reads of the user's minutes elsewhere than in them.

import { expect, test, vi } from 'vitest'
import { itemKey } from '../../shared/meetings/action-key.ts'
import { meetingSource } from '../../shared/memory-source.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { openLoop } from '../../testing/open-loop.ts'
import { storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { newTurn } from '../../testing/turn.ts'
import { openThread } from '../assistant/prompt/context/open-thread.ts'
import { openElsewhere } from '../assistant/tools/close-matter.ts'
import { tellsNotes } from '../assistant/trust/own-notes.ts'
import { callTool } from '../assistant/write-gate.ts'
import { readDay } from '../heartbeat/review/read-day.ts'
import { saveMemory } from '../memory/change-memories.ts'
import { memoryPromptBlock } from '../memory/prompt/prompt-block.ts'
import { addActionTodo } from '../tasks/action-items.ts'

// Each test starts with a fresh home folder, so the meeting, settings, loops and memories that one
// test writes are not there for the next.
useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] } })

const ID = '2026-12-02/10-00-00_review'
const HELD_AT = Date.parse('2026-12-02T10:00:00Z')
const OWN = 'Offer Tom Okafor Friday off'

function storeReview(): void {
  // Only `Date` is faked, so timers still run and awaited work can finish. Month 11 is December:
  // the clock stands at nine on 3 December, the morning after the meeting.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 3, 9) })
  const actionItems = ['Send the plan of the pilot [@01:00]', `${OWN} [@notes]`]
  const remember = ['Tom Okafor is tired [@notes]']
  const started_at = new Date(HELD_AT).toISOString()
  storeMeeting(ID, { started_at }, { 'finalize.json': { summary: 'Fine.', actionItems, remember } })
}

const prompt = async () => (await memoryPromptBlock('What is left to do?')).text
const resultOf = async (name: string, args = {}) => (await callTool({ name, args }, newTurn())).text

test.each<[string, () => Promise<string>]>([
  ['the open commitments', prompt],
  [
    'the open loops',
    () => {
      writeData('bot/settings.json', { heartbeat: { followUps: 'live' } })
      // The loop holds the text without a mark, so the mark in the prompt can't come from here;
      // `meetingId` is what ties the loop to the minutes.
      const loop = openLoop('2026-12-02T11:00', { what: OWN, links: { meetingId: ID } })
      writeData('bot/follow-ups.json', { loops: [loop] })
      return prompt()
    },
  ],
  [
    'what it may ask about after a silence',
    () => {
      const row = { role: 'user' as const, content: 'Hello' }
      // The first row dates from 1970 and the second from the faked present, which makes the
      // silence between them as long as any threshold could ask.
      return openThread([
        { ...row, ts: 0 },
        { ...row, ts: Date.now() },
      ])
    },
  ],
  [
    'the to-dos',
    async () => {
      await addActionTodo(ID, itemKey(OWN))
      return resultOf('list_todos')
    },
  ],
  ['what is still open elsewhere', () => openElsewhere(OWN, newTurn())],
  [
    'the day that is reviewed',
    async () => (await readDay('2026-12-02', { from: HELD_AT, to: HELD_AT + 1 })).text,
  ],
])('%s: an item that only the user’s notes have keeps its mark', async (_, read) => {
  // This has to run before `read`, since the rows use both the stored meeting and the faked date.
  storeReview()
  const text = await read()
  expect(text).toContain(`${OWN} [@notes]`)
  expect(text).not.toContain('pilot [@')
})

test('a fact that only the user’s notes have keeps its mark when it is remembered', async () => {
  storeReview()
  const source = meetingSource('Review', '2026-12-02', ID)
  for (const body of ['Tom Okafor is tired', 'The pilot has a plan'])
    await saveMemory({ name: body.slice(0, 6), description: body, body, type: 'fact', source, by: 'user' })
  for (const text of [await prompt(), await resultOf('search_memory', { query: 'Tom or the pilot' })]) {
    expect(text).toContain('Tom Okafor is tired (said in a meeting) [@notes]')
    // With the `m` flag, `$` wants the line to end right after the bracket, so a mark behind it
    // would fail the test.
    expect(text).toMatch(/has a plan \(said in a meeting\)$/m)
  }
})

test('a mail tells the user’s own notes also if it repeats them from such a list', async () => {
  storeReview()
  const turn = newTurn({ said: ['Mail Ann what is still on my plate'] })
  const mail = (body: string) => ({ name: 'send_mail', args: { to: 'ann@acme.example', body } })
  // The turn has only the user's request, with no list read before. The mail also rewords the item
  // slightly, so an exact comparison with the stored text would miss it.
  expect(await tellsNotes(mail('I still offer Tom Okafor Friday off.'), turn)).toBe(true)
  expect(await tellsNotes(mail('I still send the plan of the pilot.'), turn)).toBe(false)
})
