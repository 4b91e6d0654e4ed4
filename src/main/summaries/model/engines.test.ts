import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { itemKey } from '../../../shared/meetings/action-key.ts'
import { writeAgent } from '../../../testing/agents.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { answerInHouse, IN_HOUSE, PREMIUM, SECTIONS, saying, talk } from '../../../testing/models.ts'
import { readData, storeMeeting } from '../../../testing/stored-meeting.ts'
import { detectAgents } from '../../agents/find-agents.ts'
import { actionsReworded, renameSpeaker } from '../../meetings/rename-speaker.ts'
import { addActionTodo, getActionPicks, updateActionKeys } from '../../tasks/action-items.ts'
import { ensureSummary } from '../ensure-summary.ts'
import { setMeetingSummary } from '../summary-edit.ts'
import { summaryReady } from '../summary-events.ts'
import { availableAgents } from './engines.ts'
import { agentTimeoutMs, draftTimeoutMs, fullTimeoutMs } from './time-limits.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({
  application: { version: '1.2.3', locale: () => 'en-US' },
  windows: { all: () => [] },
})

// Each test has its own meeting, since the polishing of a draft may go on after the test that started it.
let id = ''
let meetings = 0
const polished: string[] = []
summaryReady.on((meeting) => polished.push(meeting))
actionsReworded.on(updateActionKeys)

beforeEach(() => {
  vi.stubEnv('OMBREL_FINALIZE_NO_CLI', '1')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  vi.spyOn(console, 'log')
  id = `2026-12-02/10-00-0${meetings++}_sync`
  const session = { title: 'Launch', ended_at: '2026-12-02T10:00:00.000Z' }
  storeMeeting(id, session, { 'transcript.md': talk(24) })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const stored = () => JSON.parse(readData(`data/note-taking/${id}/finalize.json`))
const asked = (route: string) => requests.filter((request) => request.route === route)
const logged = () => vi.mocked(console.log).mock.calls.flat()
const inHome = (name: string) => join(homedir(), name)

/** Waits for what happens in the background, on the real clock. */
async function until(holds: () => boolean): Promise<void> {
  while (!holds()) await wait(5)
}

test('the premium model gets the protocol as a separate message, and is asked again for missing sections', async () => {
  answer(PREMIUM, saying({ summary: 'Only a recap.' }), saying({ summary: SECTIONS }))
  expect(await ensureSummary(id)).toEqual({ source: 'deepseek', generated: true })
  expect(stored().summary).toBe(SECTIONS)
  const [first, second] = asked(PREMIUM).map(({ body }) => JSON.parse(body).messages)
  expect(first).toMatchObject([{ role: 'system', cache: 'long' }, { role: 'system' }, { role: 'user' }])
  expect(second[0]).toEqual(first[0])
  // What the model has already read stands first, so that it is read from the cache.
  expect(second.slice(0, 2)).toEqual(first.slice(0, 2))
  expect(second[2].content.startsWith(first[2].content)).toBe(true)
  expect(second[2].content).toContain('a previous answer ended the "summary" string after the quick recap')
})

test('when the second reply is no better, the first one is used', async () => {
  answer(PREMIUM, saying({ summary: 'Only a recap.' }), { status: 503 })
  await ensureSummary(id)
  expect(stored().summary).toBe('Only a recap.')
})

test('a quick draft is stored first, and a polished summary replaces it', async () => {
  let polish = () => {}
  const thinking = new Promise<void>((resolve) => {
    polish = resolve
  })
  answerInHouse({
    draft: saying({ summary: 'A draft', title: 'Draft' }),
    full: async () => {
      await thinking
      return saying({ summary: SECTIONS, waiting_on: ['Tom: numbers'] })
    },
  })
  expect(await ensureSummary(id)).toEqual({ source: 'deepseek', generated: true, draft: true })
  expect(stored()).toMatchObject({
    summary: 'A draft',
    draft: true,
    finalTries: 0,
    draftEngine: 'deepseek-pro-draft',
  })
  polish()
  await until(() => polished.includes(id))
  expect(stored()).toMatchObject({ summary: SECTIONS, waitingOn: ['Tom: numbers'] })
  expect(stored()).not.toHaveProperty('draft')
})

test('after two attempts to polish a draft have failed, the draft becomes final', async () => {
  answerInHouse({ draft: saying({ summary: SECTIONS, follow_ups: ['Meet again'] }) })
  await ensureSummary(id)
  await until(() => stored().finalTries === 1)
  await vi.advanceTimersByTimeAsync(89_000)
  const triesBefore = asked(IN_HOUSE).length
  await vi.advanceTimersByTimeAsync(1000)
  await until(() => polished.includes(id))
  expect(asked(IN_HOUSE)).toHaveLength(triesBefore + 1)
  expect(stored()).toMatchObject({ summary: SECTIONS, followUps: ['Meet again'] })
  expect(stored()).not.toHaveProperty('draft')
  expect(logged()).toContain(`[finalize] ${id}: summary engine in-house-draft (kept)`)
})

test.each([
  ['edited the summary', () => setMeetingSummary(id, 'New words')],
  [
    'asked for a new one',
    () => {
      answer(PREMIUM, saying({ summary: 'New words' }))
      return ensureSummary(id, { force: true })
    },
  ],
])('a draft is not polished any more once the user has %s', async (_, write) => {
  answerInHouse({ draft: saying({ summary: SECTIONS }) })
  await ensureSummary(id)
  await until(() => stored().finalTries === 1)
  await write()
  const askedBefore = asked(IN_HOUSE).length
  await vi.advanceTimersByTimeAsync(90_000)
  await wait(50)
  expect(asked(IN_HOUSE)).toHaveLength(askedBefore)
  expect(stored().summary).toBe('New words')
})

test('when no draft comes, the in-house model is asked again, and once more if its reply has no summary', async () => {
  answerInHouse({ full: saying({ summary: { Decisions: [] } }) })
  expect(await ensureSummary(id)).toEqual({ source: 'none', generated: false, reason: 'error' })
  const [, first, second] = asked(IN_HOUSE).map(({ body }) => JSON.parse(body).messages)
  expect(second[0]).toEqual(first[0])
  expect(second[1].content).toContain(first[1].content)
  expect(second[1].content).toContain('The "summary" field is required')
})

const REFUSED = {
  status: 400,
  body: { error: { message: "This model's maximum context length is 65536 tokens." } },
}

const UNREADABLE = { status: 400, body: { error: 'content refused' } }

/**
 * Plays an in-house model that accepts only this many characters. `toPart1500` is its reply to the piece that holds
 * part 1500.
 */
function playLimitedModel(mostChars: number, toPart1500?: object): void {
  answer(IN_HOUSE, ({ body }) => {
    const [system, user] = JSON.parse(body).messages.map(({ content }: { content: string }) => content)
    if (user.length > mostChars) return REFUSED
    if (!system.startsWith('You shorten one part')) return saying({ summary: SECTIONS })
    if (toPart1500 && user.includes('part 1500 ')) return toPart1500
    return saying({ notes: `## Tom  _(notes)_\n\n${user.match(/^## .*/m)[0]}` })
  })
}

test.each<[string, mostChars: number, toPart1500: object | undefined, asked: string[], added: RegExp]>([
  ['is sent to the model whole', 500_000, undefined, ['whole', 'whole'], /^(?!.*missing here)/s],
  [
    'is read in pieces if it is too long, only once for the draft and the polished summary',
    150_000,
    undefined,
    ['whole', 'piece', 'piece', 'notes', 'whole', 'notes'],
    /^(?!.*missing here)/s,
  ],
  [
    'has a line in its summary about parts that could not be read',
    150_000,
    UNREADABLE,
    ['whole', ...Array(10).fill('piece'), 'notes', 'whole', 'notes'],
    /\n\n_Some parts of this meeting couldn't be read and are missing here. They begin at 02:\d\d:\d\d\._(?=\n\n##)/,
  ],
  [
    'has no such line when a piece was only small talk',
    150_000,
    saying({ notes: '' }),
    ['whole', ...Array(10).fill('piece'), 'notes', 'whole', 'notes'],
    /^(?!.*missing here)/s,
  ],
])('a meeting of four hours %s', async (_, mostChars, toPart1500, expected, added) => {
  const clock = (seconds: number) => new Date(seconds * 1000).toISOString().slice(11, 19)
  const said = Array.from(
    { length: 2400 },
    (_, at) =>
      `## system  _(${clock(at * 6)} – ${clock(at * 6 + 6)})_\n\nThis is part ${at} of all that was said about the launch in October.\n`,
  )
  storeMeeting(
    id,
    { title: 'Launch', ended_at: '2026-12-02T10:00:00.000Z' },
    { 'transcript.md': said.join('\n') },
  )
  playLimitedModel(mostChars, toPart1500)
  await ensureSummary(id)
  await until(() => polished.includes(id))
  const kinds = asked(IN_HOUSE).map(({ body }) => {
    const [{ content }, user] = JSON.parse(body).messages
    if (content.startsWith('You shorten')) return 'piece'
    return user.content.includes('part 1200 ') ? 'whole' : 'notes'
  })
  expect(kinds).toEqual(expected)
  const { summary } = stored()
  expect(summary.replace(added, '')).toBe(SECTIONS)
  expect(summary).toMatch(added)
})

/**
 * Installs a coding agent on the machine. It answers once the test calls `letClaudeGoOn`, and ends with the test in any
 * case.
 */
async function installClaude(answering: string): Promise<void> {
  vi.stubEnv('OMBREL_FINALIZE_NO_CLI', '')
  const wrapped = JSON.stringify({ type: 'result', result: answering }).replaceAll("'", "'\\''")
  writeAgent(
    'claude',
    `echo "$*" > "$HOME/args"; cat > "$HOME/task"; touch "$HOME/works"
     while [ -d "$HOME" ] && [ ! -e "$HOME/go" ]; do sleep 0.02; done; printf '%s' '${wrapped}'`,
  )
  await detectAgents(true)
}

/** Lets the agent answer, and waits until its answer has been dealt with. */
async function letClaudeGoOn(hasSettled: () => boolean): Promise<void> {
  writeFileSync(inHome('go'), '')
  while (!hasSettled()) await vi.advanceTimersByTimeAsync(400).then(() => wait(5))
}

test('no agent gets meetings if the language model is on this machine, unless the user wants that', async () => {
  await installClaude('')
  vi.stubEnv('OMBREL_MODEL_URL', 'http://127.0.0.1:11434/v1')
  expect(await availableAgents()).toEqual([])
  vi.stubEnv('OMBREL_FINALIZE_NO_CLI', '0')
  expect(await availableAgents()).toEqual(['claude'])
})

test('a coding agent polishes the draft without tools, and the transcript is not on its command line', async () => {
  await installClaude(`Here you are: ${JSON.stringify({ summary: SECTIONS })} Anything else?`)
  answer(PREMIUM, saying({ summary: `Draft. ${SECTIONS}` }))
  expect(await ensureSummary(id)).toMatchObject({ draft: true })
  expect(stored()).toMatchObject({ draft: true, draftEngine: 'ombrel-pro' })
  await letClaudeGoOn(() => polished.includes(id))
  expect(stored().summary).toBe(SECTIONS)

  expect(readFileSync(inHome('task'), 'utf8')).toContain('the launch of the reporting module')
  const args = readFileSync(inHome('args'), 'utf8')
  expect(args).not.toContain('reporting module')
  expect(args).toContain('--tools  --strict-mcp-config')
  expect(asked(IN_HOUSE)).toEqual([])
})

test('a recap by the agent does not replace a draft that has all its sections', async () => {
  await installClaude('{"summary":"Only a recap."}')
  answer(PREMIUM, saying({ summary: SECTIONS }))
  await ensureSummary(id)
  await letClaudeGoOn(() => polished.includes(id))
  expect(stored().summary).toBe(SECTIONS)
  expect(logged()).toContain(`[finalize] ${id}: summary engine in-house (pro) (kept)`)
})

test.each<[string, () => unknown, kept: object]>([
  [
    'has edited the summary',
    () => setMeetingSummary(id, 'My own words'),
    { summary: 'My own words', userEdited: true },
  ],
  [
    'has renamed a speaker',
    () => renameSpeaker(id, 'Maya', 'Maja'),
    { summary: `Agent. ${SECTIONS.replace('Maya', 'Maja')}` },
  ],
  [
    'has asked for a new summary',
    () => {
      answer(PREMIUM, saying({ summary: `New. ${SECTIONS}`, action_items: ['Mail the contract to Lena'] }))
      return ensureSummary(id, { force: true })
    },
    { summary: `New. ${SECTIONS}`, draft: true },
  ],
])('an agent’s late answer doesn’t undo it when the user %s', async (_, change, kept) => {
  await installClaude(JSON.stringify({ summary: `Agent. ${SECTIONS}` }))
  answer(
    PREMIUM,
    saying({ summary: SECTIONS, remember: ['Ana runs ops'], action_items: ['Send Lena the contract'] }),
  )
  await ensureSummary(id)
  await until(() => existsSync(inHome('works')))
  const isRegenerated = 'draft' in kept
  const todo = await addActionTodo(id, itemKey('Send Lena the contract'))
  if (isRegenerated) writeAgent('claude', 'sleep 60')
  await change()
  // The answer to the old request is ignored. There is no sign of that, so the test waits for a while.
  let looks = 0
  await letClaudeGoOn(() => (isRegenerated ? looks++ > 40 : polished.includes(id)))
  expect(stored()).toMatchObject(kept)
  if (isRegenerated) {
    // The to-do that the user made from an item belongs to the reworded item.
    expect(getActionPicks(id).todos).toEqual({
      [itemKey('Mail the contract to Lena')]: { id: todo!.id, done: false },
    })
  } else expect(stored()).not.toHaveProperty('draft')
})

test.each([
  [0, 3, 4, 1],
  [15_000, 4, 5, 1.25],
  [15_001, 5, 6, 1.25],
  [60_000, 7, 8, 1.75],
  [400_000, 10, 10, 3],
])('the time limits for a prompt of %i characters, in minutes', (chars, ...limits) => {
  const inMinutes = [fullTimeoutMs, agentTimeoutMs, draftTimeoutMs].map((limit) => limit(chars) / 60_000)
  expect(inMinutes).toEqual(limits)
})
