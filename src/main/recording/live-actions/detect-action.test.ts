import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { readData } from '../../../testing/stored-meeting.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { recorder } from '../recorder.ts'
import { detectLiveAction } from './detect-action.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] } })

let meetings = 0

/** Begins a meeting on a new day, so that suggestions of the last one don't count as recent. */
function beginMeeting(): void {
  meetings++
  vi.setSystemTime(new Date(2026, 9, meetings, 14, 5))
  recorder.follow({ id: `meeting-${meetings}`, title: 'Pilot' })
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  beginMeeting()
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const DRAFT = {
  type: 'remind',
  owner: 'me',
  confidence: 0.9,
  title: 'Send Ines the floor plan',
  when: '2026-12-24T09:00',
}

/** Sets the replies of the model, one for each question. The last one is repeated. */
const plan = (...replies: (Record<string, unknown> | string)[]) => answer(IN_HOUSE, ...replies.map(saying))

const hear = (text: string, more: { channel?: string; speaker?: string; prev?: string } = {}) =>
  detectLiveAction({ key: 'a', text, channel: 'mic', ...more })

const log = () =>
  readData('eval/live-actions.jsonl')
    .trim()
    .split('\n')
    .map((line) => JSON.parse(line))

test('a promise of the user becomes a suggestion', async () => {
  plan(DRAFT)
  const prev = 'Ines: Do you have a floor plan? / You: I do.'
  expect(await hear(" I'll send it tomorrow. ", { prev })).toEqual({
    key: 'a',
    type: 'remind',
    title: 'Send Ines the floor plan',
    whenISO: '2026-12-24T09:00',
    missing: [],
    sourceText: "I'll send it tomorrow.",
    owner: 'me',
    forMe: true,
    confidence: 0.9,
    uncertainTerms: [],
    speaker: 'You',
  })
  const [{ content: instructions }, { content: question }] = JSON.parse(requests.at(-1)!.body).messages
  expect(instructions).toMatch(/Current local time: 2026-10-\d\dT14:05 \(\w+day\)\.$/)
  expect(question).toBe(
    `CONTEXT (the preceding transcript lines, oldest first, separated by " / "):\n${prev}\nLINE (You): I'll send it tomorrow.`,
  )
  expect(log()).toMatchObject([{ kind: 'detected', outcome: 'shown', title: DRAFT.title }])
})

test('a reply in a slightly wrong form is still understood, and nonsense gives no suggestion', async () => {
  const reply = {
    ...DRAFT,
    title: ` Send Ines\n${'the floor plan '.repeat(10)}`,
    when: '2026-12-24T09:30:00Z',
    missing: ['when'],
    confidence: 1.7,
    uncertain: [],
  }
  plan(`\`\`\`json\n${JSON.stringify(reply)}\n\`\`\``)
  const read = await hear('Remind me of the plan')
  expect(read).toMatchObject({ whenISO: '2026-12-24T09:30', missing: [], confidence: 1 })
  expect(read!.title).toHaveLength(120)

  for (const nothing of ['Sure!', { type: 'none' }, { ...DRAFT, title: ' ' }]) {
    plan(nothing)
    expect(await hear(`Remind me of ${JSON.stringify(nothing)}`)).toBeNull()
  }
  expect(log().map(({ outcome }) => outcome)).toEqual(['shown', 'none', 'none', 'none'])
})

test.each([
  ['the user says it', 'Karin will book a room tomorrow', 'mic', true],
  ['others say it to each other', 'Karin will book a room tomorrow', 'system', false],
  ['others say it to the user', "Karin will book a room for us, let's meet tomorrow", 'system', true],
  ['others say it to the user', '我明天发给您', 'system', true],
  ['others say it in a third language', 'Schicken Sie mir das Angebot bitte morgen', 'system', true],
  ['nobody takes anything on', 'That was a long day', 'mic', false],
])('whether a model is asked when %s: %s', async (_, text, channel, isAsked) => {
  plan({ type: 'none' })
  await hear(text, { channel, speaker: 'Karin' })
  expect(requests.filter(({ route }) => route === IN_HOUSE)).toHaveLength(Number(isAsked))
})

test('a line from the microphone is only the user’s when it has no other name', async () => {
  changeSettings({ whoIsSpeaking: { selfName: 'Maya Lindqvist' } })
  plan(DRAFT)
  const prev = 'Maya Lindqvist: Hello. / Karin: Hello.'
  expect(await hear('I book a room tomorrow', { speaker: 'Karin' })).toBeNull()
  expect(await hear('I send the plan tomorrow', { speaker: 'Maya Lindqvist', prev })).toMatchObject({
    speaker: 'You',
  })
  expect(requests.at(-1)!.body).toContain('You: Hello. / Karin: Hello.')
  expect(log().map(({ kind }) => kind)).toEqual(['skipped', 'detected'])
})

test('a model reads each line only once in a meeting, unless that failed', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const line = "I'll send it tomorrow."
  answer(IN_HOUSE, { status: 503 }, saying(DRAFT))
  expect(await hear(line)).toBeNull()
  expect(await hear(line)).toMatchObject({ title: DRAFT.title })
  expect(await hear(`  ${line.toUpperCase()}`)).toBeNull()
  beginMeeting()
  expect(await hear(line)).toMatchObject({ title: DRAFT.title })
})

test('the same thing in other words is suggested again only after twenty minutes', async () => {
  plan(DRAFT)
  expect(await hear("I'll send it tomorrow.")).not.toBeNull()
  plan({ ...DRAFT, title: 'Send Ines our floor plan' })
  expect(await hear('So the plan comes tomorrow.')).toBeNull()
  expect(log().at(-1)).toMatchObject({ outcome: 'duplicate' })
  vi.setSystemTime(Date.now() + 21 * 60_000)
  expect(await hear('As I said: tomorrow.')).not.toBeNull()
})

test.each([
  ['shown-track', { owner: 'other', forMe: true }],
  ['hidden-other', { owner: 'other', forMe: false }],
  ['shown', { owner: 'me' }],
])('the outcome is "%s" for %o', async (outcome, reply) => {
  plan({ ...DRAFT, ...reply })
  const shown = await hear("You'll have it tomorrow.", { channel: 'system' })
  expect(shown !== null).toBe(outcome.startsWith('shown'))
  expect(log()).toMatchObject([{ outcome, speaker: 'Them' }])
})

const { title } = DRAFT
const clear = 'Check the pilot results'

test.each<[string, object, object | string, object | null]>([
  ['a better title is used', { title: 'Check it' }, { title: clear }, { title: clear }],
  [
    'a long title is cut',
    { title: 'Check it' },
    { title: `${clear}\n`.repeat(9) },
    { title: `${clear} `.repeat(9).slice(0, 120) },
  ],
  ['a title that says less is not used', { uncertain: ['Innes'] }, { title: 'Send a new one' }, { title }],
  [
    'a name that was really said is not doubted',
    { uncertain: ['Ida'] },
    { uncertain: ['Pilot', 'Ida'] },
    { uncertainTerms: ['Ida'] },
  ],
  ['a time is found', { when: null }, { when: DRAFT.when }, { whenISO: DRAFT.when, missing: [] }],
  [
    'a fairly sure draft is kept even if the model would drop it',
    { confidence: 0.75 },
    { keep: false },
    { title },
  ],
  ['a weak draft is dropped when the model says so', { confidence: 0.65 }, { keep: false }, null],
  ['a title that is still too vague is dropped', { title: 'Check it' }, { title: 'Follow up' }, null],
  ['a reply that can’t be read drops the draft', { confidence: 0.75 }, 'I think so', null],
])('a model checks a doubtful draft again: %s', async (_, draft, second, expected) => {
  plan({ ...DRAFT, ...draft }, typeof second === 'string' ? second : { keep: true, title, ...second })
  const shown = await hear('Tomorrow I look at the Pilot.')
  if (expected) expect(shown).toMatchObject(expected)
  else expect(shown).toBeNull()
  expect(log()[0]).toMatchObject({ kind: 'clarified', kept: expected !== null })
})
