/*
 * Covers calls to skills through the `/mcp` route, the cached list of installed skills, and the
 * reasons for which the assistant must not call one. Answers are set in the order in which the
 * calls use them up, and the last one serves further calls. The cached list outlives a test, so it
 * is cleared before each.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { wasAnswerLost } from './local-service.ts'
import {
  callSkill,
  installedSkillsNow,
  invalidateSkillCache,
  listInstalledSkills,
  setSkillEnabled,
  skillBlockReason,
} from './skills.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()
beforeEach(invalidateSkillCache)

/**
 * The image comes first, so a caller gets its text only if pieces of other types are passed over.
 */
const reply = (text: string, isError = false) => ({
  body: { result: { content: [{ type: 'image' }, { type: 'text', text }], isError } },
})
/**
 * The list travels as JSON inside the text of an answer, and so is encoded twice.
 */
const discovered = (...skills: unknown[]) => reply(JSON.stringify({ skills }))

test('the answer of a skill is returned as a record, which is empty for any other answer', async () => {
  answer('POST /mcp', reply('{"pages":3}'), reply('plain words'), { body: { result: {} } })
  expect(await callSkill('markitdown', 'convert', { path: 'a.pdf' }, 1000)).toEqual({ pages: 3 })
  expect(JSON.parse(requests[0]!.body)).toMatchObject({
    jsonrpc: '2.0',
    method: 'tools/call',
    params: {
      name: 'ombrel__call',
      arguments: { skill_id: 'markitdown', tool_name: 'convert', arguments: { path: 'a.pdf' } },
    },
  })
  expect(await callSkill('markitdown', 'status', {}, 1000)).toEqual({})
  expect(await callSkill('markitdown', 'status', {}, 1000)).toEqual({})
})

// For an error of the skill, `message` is preferred to `error`, and the raw text is used when it
// holds neither.
test.each([
  [reply('{"message":"No such file"}', true), 'No such file'],
  [reply('{"error":"locked"}', true), 'locked'],
  [reply('It broke', true), 'It broke'],
  [{ body: { error: { code: -32601, message: 'unknown tool' } } }, 'unknown tool'],
  [{ status: 502 }, 'HTTP 502'],
])('a failed call throws the reason: %j', async (failure, message) => {
  answer('POST /mcp', failure)
  await expect(callSkill('a', 'b', {}, 1000)).rejects.toThrow(message)
})

test('a reminder that the local service may already have set is not requested again', async () => {
  answer('POST /mcp', { cuts: true })
  const reminder = { name: 'Call Lena' }
  await expect(callSkill('apple-reminders', 'create_reminder', reminder, 1000)).rejects.toSatisfy(
    wasAnswerLost,
  )
  // This time the connection stays open without an answer. Two requests in total show that neither
  // call was repeated.
  answer('POST /mcp', () => new Promise(() => {}))
  await expect(callSkill('apple-reminders', 'create_reminder', reminder, 50)).rejects.toThrow('timed out')
  expect(requests).toHaveLength(2)
})

test('the list of skills is renewed in the background after a minute', async () => {
  // Only the date is faked. Real timers must go on, because `vi.waitFor` and the requests depend
  // on them.
  vi.useFakeTimers({ toFake: ['Date'] })
  try {
    const calendar = { id: 'apple-calendar', name: 'Calendar', status: 'ready' }
    // An entry without a name takes its id as name, and one without an id is dropped, so two of
    // the four remain.
    answer('POST /mcp', discovered(calendar, { id: 'new' }, { name: 'no id' }, null), discovered(calendar))
    const both = [calendar, { id: 'new', name: 'new', status: 'unknown' }]
    expect(await installedSkillsNow()).toEqual(both)
    vi.setSystemTime(Date.now() + 59_000)
    expect(await installedSkillsNow()).toEqual(both)
    expect(requests).toHaveLength(1)
    // The list is now exactly 60,000 ms old, which no longer counts as fresh, whereas 59,000 ms
    // did. The next call still returns the old list and starts the renewal.
    vi.setSystemTime(Date.now() + 1000)
    expect(await installedSkillsNow()).toEqual(both)
    await vi.waitFor(() => expect(requests).toHaveLength(2))
    // The second request may be counted before its answer has been stored, so the new list is
    // waited for separately.
    await vi.waitFor(async () => expect(await installedSkillsNow()).toEqual([calendar]))

    // Even a forced renewal keeps the last known list when it fails.
    answer('POST /mcp', { status: 500 })
    expect(await listInstalledSkills(true)).toEqual([calendar])
  } finally {
    vi.useRealTimers()
  }
})

test('the assistant learns why it must not call a skill', async () => {
  answer(
    'POST /mcp',
    discovered({ id: 'crm', name: 'CRM', status: 'needs_auth' }, { id: 'maps', name: 'Maps' }),
  )
  expect(await skillBlockReason('crm')).toContain('`>>> [connect:crm] Connect CRM`')
  // A missing status becomes "unknown", which blocks nothing; only "needs_auth" does.
  expect(await skillBlockReason('maps')).toBeNull()
  expect(await skillBlockReason('unknown')).toBeNull()
  expect(setSkillEnabled('crm', false)).toEqual(['crm'])
  // Switching off twice must not list the id twice.
  expect(setSkillEnabled('crm', false)).toEqual(['crm'])
  // The skill still needs an account, but being switched off is reported first. Either spelling
  // leads to the id from the list in the chip.
  for (const written of ['crm', 'CRM']) {
    expect(await skillBlockReason(written)).toContain('`>>> [connect:crm] Open CRM in Tools`')
  }
  expect(setSkillEnabled('crm', true)).toEqual([])
})
