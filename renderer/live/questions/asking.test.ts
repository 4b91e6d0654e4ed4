/*
 * Asks questions with a fake core behind the stores, and checks the request that the model gets,
 * the stored answer and what is logged to the assistant's chat. Before each test the modules are
 * loaded anew, since they hold the state; then a running meeting is put into the live store and
 * openQuestions loads its knowledge scope. A test changes an outcome by replacing the fake's
 * answer for a channel.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '../../../src/shared/contract/assist.ts'
import type { WikiSearchHit } from '../../../src/shared/contract/wiki.ts'
import { modelError } from '../../../src/shared/model-failure.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { meetingRecord } from '../../testing/meeting-record.ts'

const DAY_MS = 24 * 60 * 60 * 1000
const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString()

const earlier = [
  ['m1', 'Pricing sync (week 3)', 7],
  ['m2', 'Standup', 1],
  ['m3', 'Pricing sync (week 2)', 14],
  ['m4', 'Pricing sync (week 1)', 21],
  ['m5', 'Pricing sync (week 0)', 28],
].map(([id, title, days]) =>
  meetingRecord({
    id: String(id),
    title: String(title),
    startedAt: daysAgo(Number(days)),
    summary: `## Key points\n- ${title} was short [@00:05]`,
  }),
)

/**
 * Neither path nor title holds a date, so the day in the request has to come from mtime. Its text
 * names no zone and is read as local time.
 */
const page = (relPath: string): WikiSearchHit => ({
  wiki: 'work',
  section: 'wiki',
  relPath,
  title: relPath,
  mtime: Date.parse('2026-03-04T12:00:00'),
  snippet: '',
  matchStart: 0,
  matchLen: 0,
  hits: 1,
})

let core: ReturnType<typeof installFakeCore>
let asking: typeof import('./asking.ts')
let live: typeof import('../recording.ts')
let sent: ChatMessage[]
let logged: string[][]
let reply: string

beforeEach(async () => {
  vi.resetModules()
  // Names a time inside Mia's segment (00:10 – 00:14), the first page, and X9, an id that no
  // excerpt has. The answer has to lose the whole line, and its sources have to lose X9.
  reply = 'Ten euros.\n**Sources:** [00:12], K1, X9'
  logged = []
  // Pages are found only in the wiki "work" and only for the exact query "Price". The full
  // question therefore finds nothing, and the search for its single words does, provided that the
  // scope is passed on. It returns three hits, one more than are read.
  core = installFakeCore({
    'assist:chat': (messages) => {
      sent = messages
      return reply
    },
    'bot:logExchange': (...exchange) => void logged.push(exchange),
    'meetings:knowledgeScope': () => ({ wiki: 'work' }),
    'meetings:list': () => earlier,
    'meetings:get': (id) => earlier.find((meeting) => meeting.id === id) ?? null,
    'recording:searchDocs': () => [{ doc: 'offer.pdf', text: 'Ten euros', score: 1 }],
    'wiki:search': ({ query, scope }) =>
      scope?.wiki === 'work' && query === 'Price' ? [page('price.md'), page('tax.md'), page('more.md')] : [],
    'wiki:read': ({ relPath }) => ({ content: `All about ${relPath}` }),
  })
  asking = await import('./asking.ts')
  live = await import('../recording.ts')
  live.useLive.setState({
    live: {
      state: {
        recording: true,
        session: { id: 'now', title: 'Pricing sync (week 4)', startedAt: daysAgo(0) },
      },
      segments: [
        { channel: 'mic', time: '00:02 – 00:09', text: 'What is the price?' },
        { channel: 'system', speaker: 'Mia', time: '00:10 – 00:14', text: 'Ten euros.' },
      ],
    },
  })
  await asking.openQuestions('now')
})

/**
 * The last message holds the transcript and the excerpts. The instructions in the first one name
 * the blocks in any case, so checks that a block is absent have to look here.
 */
const request = () => String(sent.at(-1)!.content)

test('a typed question is sent with the transcript, pages and documents, and the answer comes with its sources', async () => {
  await asking.askQuestion(' Price for the harbour? ')
  expect(request()).toContain('TRANSCRIPT:\n[00:02] You: What is the price?\n[00:10] Mia: Ten euros.')
  expect(request()).toContain('[K1: price.md — dated 2026-03-04]\nAll about price.md\n---\n[K2: tax.md')
  expect(request()).not.toContain('more.md')
  expect(request()).toContain('[D1: offer.pdf]')
  expect(request()).not.toContain('EARLIER MEETINGS')
  expect(request().endsWith('\n\nQUESTION: Price for the harbour?')).toBe(true)

  const { asked } = asking.useAsk.getState()
  expect(asked?.answer).toBe('Ten euros.')
  expect(asked?.refs?.map(({ kind, id }) => [kind, id])).toEqual([
    ['time', '00:12'],
    ['page', 'K1'],
  ])
  expect(logged).toEqual([
    ['asked during the live meeting "Pricing sync (week 4)"', 'Price for the harbour?', 'Ten euros.'],
  ])
})

test('a question from the transcript is answered too, but is not added to the chat with the assistant', async () => {
  await asking.answerQuestion('What is the price?')
  expect(request()).toContain('QUESTION HEARD IN THE MEETING: What is the price?')
  expect(asking.useAsk.getState().asked?.answer).toBe('Ten euros.')
  expect(logged).toEqual([])
})

test.each([
  ['What did we say last time?', ['week 3']],
  ['What changed over the last 3 meetings?', ['week 3', 'week 2', 'week 1']],
  ['What did we decide yesterday?', ['Standup']],
  ["yesterday's standup", ['Standup']],
])('"%s" is sent with the earlier meetings that it refers to', async (question, titles) => {
  await asking.askQuestion(question)
  expect(request()).toContain('\n\nEARLIER MEETINGS the question refers to (')
  const shown = [...request().matchAll(/\[M\d: meeting "(.*)" — /g)].map(([, title]) => title)
  expect(shown).toEqual(titles.map((title) => expect.stringContaining(title)))
  expect(request()).not.toMatch(/\[@|not given here/)
})

test('the model is told which earlier meetings it does not get', async () => {
  // Four earlier meetings of the series fit but only three are sent, so week 0 is listed by name
  // directly above the first excerpt.
  await asking.askQuestion('What changed over the last four meetings?')
  expect(request()).toMatch(
    /not given here, so say so if they are needed: "Pricing sync \(week 0\)" — [\d-]+\.\n\[M1/,
  )
  await asking.askQuestion('What did we decide two days ago?')
  expect(request()).toContain('no meeting was recorded on the days asked about: day before yesterday')
  expect(sent[0]!.content).not.toContain('EARLIER MEETINGS excerpts')
})

test('a late answer to an older question does not replace the newer question', async () => {
  const slow = Promise.withResolvers<string>()
  core.answers['assist:chat'] = () => slow.promise
  const older = asking.askQuestion('one')
  await vi.waitFor(() => expect(asking.useAsk.getState().asked?.question).toBe('one'))
  core.answers['assist:chat'] = () => 'Second\nSOURCES: none'
  await asking.askQuestion('two')
  slow.resolve('First')
  await older
  // An outcome is stored only while the store still holds the very object that its question
  // created. Once "two" is there, whatever comes back for "one" is dropped.
  expect(asking.useAsk.getState().asked).toMatchObject({ question: 'two', answer: 'Second', refs: [] })
})

test('a second click on a question in the transcript does not ask it again', async () => {
  // Both calls start in the same tick. The first stores its question before it waits for anything,
  // so the second finds it there without an answer and returns.
  await Promise.all([1, 2].map(() => asking.answerQuestion('What is the price?')))
  expect(core.asked.filter((channel) => channel === 'assist:chat')).toHaveLength(1)
})

test('a question is answered without sources that can’t be searched, and the user is told when the model fails', async () => {
  for (const channel of ['wiki:search', 'meetings:list', 'recording:searchDocs'] as const) {
    core.answers[channel] = () => {
      throw new Error('broken')
    }
  }
  await asking.askQuestion('What did we say last time?')
  expect(request()).not.toMatch(/KNOWLEDGE BASE|EARLIER|ATTACHED/)
  core.answers['assist:chat'] = () => {
    throw modelError('network')
  }
  await asking.askQuestion('And now?')
  expect(asking.useAsk.getState().asked?.error).toContain("Couldn't reach the assistant")
  // Only the first question was logged: a failed one gives an empty answer, for which askQuestion
  // logs nothing.
  expect(logged).toHaveLength(1)
})

test('the last question is still there for the same meeting, and gone for the next one', async () => {
  await asking.askQuestion('one')
  await asking.openQuestions('now')
  expect(asking.useAsk.getState().asked).not.toBeNull()
  await asking.openQuestions('next')
  expect(asking.useAsk.getState().asked).toBeNull()
})
