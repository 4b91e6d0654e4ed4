import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { changeSettings } from '../foundation/settings.ts'
import {
  antigravityRulesPresent,
  ensureAntigravityPermissions,
  ensureClaudePermissions,
  refreshAllowRules,
} from './allow-rules.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()
afterEach(() => void vi.unstubAllEnvs())

const claude = () => join(homedir(), '.claude', 'settings.local.json')
const antigravity = () => join(homedir(), '.gemini', 'antigravity-cli', 'settings.json')
const read = (path: string) => readFileSync(path, 'utf8')

function write(path: string, text: string): void {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
}

/**
 * Only wiki__search and notion__search_pages match the pattern for reading, so two rules are
 * expected wherever this list is answered.
 */
const TOOLS = [
  'wiki__search',
  'notion__create_page',
  'notion__search_pages',
  'slack__send_message',
  'gws__run',
]
const listing = (names: string[]) => ({ body: { result: { tools: names.map((name) => ({ name })) } } })

beforeEach(() => answer('POST /mcp', listing(TOOLS)))

test('Claude Code may use the tools that only read, and keeps all other rules and settings as they were', async () => {
  const own = `{
    "model": "opus",  "permissions": {
        "deny": ["Bash(rm:*)"],
        "allow": [
            "mcp__ombrel", "Bash(ls:*)",
            "mcp__github", "mcp__x__y"
        ]
    }
}`
  write(claude(), own)
  await ensureClaudePermissions()
  // The broad rule goes and the narrow ones follow the last item on its line. Indentation and
  // double spaces survive because the text is edited in place, not written anew from parsed JSON.
  const changed = `{
    "model": "opus",  "permissions": {
        "deny": ["Bash(rm:*)"],
        "allow": [
            "Bash(ls:*)",
            "mcp__github", "mcp__x__y", "mcp__ombrel__wiki__search", "mcp__ombrel__notion__search_pages"
        ]
    }
}`
  expect(read(claude())).toBe(changed)
  await ensureClaudePermissions()
  expect(read(claude())).toBe(changed)
})

test('a rule that the user allows while the local service is asked is kept', async () => {
  write(claude(), '{}')
  // Writes the user's rule while the request is still being answered. It survives since the file
  // is read only after the tools are known.
  answer('POST /mcp', () => {
    write(claude(), '{"permissions":{"allow":["Bash(ls:*)"]}}')
    return listing(['wiki__grep'])
  })
  await ensureClaudePermissions()
  expect(JSON.parse(read(claude())).permissions.allow).toEqual(['Bash(ls:*)', 'mcp__ombrel__wiki__grep'])
})

test('settings that are broken stay as they are, and only those of Claude Code are created', async () => {
  await ensureClaudePermissions()
  expect(existsSync(dirname(claude()))).toBe(false)
  mkdirSync(dirname(claude()))
  mkdirSync(dirname(antigravity()), { recursive: true })
  await ensureAntigravityPermissions()
  await ensureClaudePermissions()
  expect([existsSync(antigravity()), antigravityRulesPresent()]).toEqual([false, false])
  expect(JSON.parse(read(claude())).permissions.allow).toHaveLength(2)
  // The first two texts fail the check for an object. The third passes it, and withList refuses it
  // because permissions is a number.
  for (const text of ['{"permissions": {', '[]', '{"permissions": 1}']) {
    write(claude(), text)
    write(antigravity(), text)
    await ensureClaudePermissions()
    await ensureAntigravityPermissions()
    expect([read(claude()), read(antigravity())]).toEqual([text, text])
  }
  // The item {} has no value when rules are compared, so it matches nothing and keeps its place.
  write(antigravity(), '{"permissions":{"allow":["a",{}]}}')
  await ensureAntigravityPermissions()
  expect(JSON.parse(read(antigravity())).permissions.allow).toEqual([
    'a',
    {},
    'read_url(*)',
    'mcp(ombrel/wiki__search)',
    'mcp(ombrel/notion__search_pages)',
  ])
  expect(antigravityRulesPresent()).toBe(true)
})

test('nothing is written while the tools are unknown or another local service stands in', async () => {
  // The broad rule shows whether anything was written, since a run that got through would replace
  // it.
  write(claude(), '{"permissions":{"allow":["mcp__ombrel"]}}')
  answer('POST /mcp', { status: 500 })
  await ensureClaudePermissions()
  answer('POST /mcp', listing([]))
  await ensureClaudePermissions()
  answer('POST /mcp', listing(TOOLS))
  vi.stubEnv('OMBREL_LEAVE_APPS', '1')
  await ensureClaudePermissions()
  expect(read(claude())).toBe('{"permissions":{"allow":["mcp__ombrel"]}}')
  vi.unstubAllEnvs()
  // Its runs for Ombrel need the rules nevertheless.
  changeSettings({ disconnectedAgents: ['claude-code'] })
  await ensureClaudePermissions()
  expect(JSON.parse(read(claude())).permissions.allow).toHaveLength(2)
})

test('several changes in a row lead to one look at the rules', async () => {
  mkdirSync(dirname(claude()))
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // The calls come at 0, 1000 and 2000 ms, and each restarts the 1500 ms timer. The loop ends at
  // 3000 ms, so another 500 ms let it run out once, at 3500 ms.
  for (let change = 0; change < 3; change++) {
    refreshAllowRules()
    vi.advanceTimersByTime(1000)
  }
  vi.advanceTimersByTime(500)
  vi.useRealTimers()
  await vi.waitFor(() => expect(existsSync(claude())).toBe(true))
  // Antigravity has no settings file here, so its part asks for no tools, and one request means
  // one look.
  expect(requests.filter(({ route }) => route === 'POST /mcp')).toHaveLength(1)
})
