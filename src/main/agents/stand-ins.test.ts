// Runs the stand-ins for all agents with the arguments that the real programs get.

import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import type { AgentFault } from '../../../stand-ins/agents/told.ts'
import { agentsEnvironment, tellAgent } from '../../../stand-ins/testing.ts'
import type { AgentId } from '../../shared/agent-profiles.ts'
import type { WorkspaceAccess } from '../../shared/contract/workspaces.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { detectAgents } from './find-agents.ts'
import { SANDBOX_EXEC } from './limits/fence.ts'
import type { AgentFailure } from './output/agent-failure.ts'
import { runAgent } from './run-agent.ts'

useFreshHome()

/**
 * This is a function, not a constant, so that the home folder is looked up at each call and not
 * once when the module loads.
 */
const folder = () => join(homedir(), 'app')
// The environment is stubbed before the agents are looked for. Without the option `recursive`,
// `mkdirSync` throws if "app" is already there, so each test needs a home without it.
beforeEach(async () => {
  for (const [name, value] of Object.entries(agentsEnvironment)) vi.stubEnv(name, value)
  mkdirSync(folder())
  writeFileSync(join(folder(), 'a.txt'), 'one')
  await detectAgents(true)
})

/**
 * Resolves to the answer. A failure to start and a failure during the run both reject the same
 * promise.
 */
async function run(id: AgentId, level: WorkspaceAccess['level'], task: string): Promise<string> {
  const { done } = await runAgent(id, task, {
    workspace: { path: folder(), level },
    logPath: join(homedir(), 'run.log'),
  })
  return done
}

test.each<[AgentId, mayEdit: boolean]>([
  ['claude', true],
  ['codex', true],
  ['gemini', true],
  // Cursor Agent can only write if it may also run commands.
  ['cursor', false],
])('%s changes files only if the level of the workspace allows it', async (id, mayEdit) => {
  // Not awaited yet, because the platform decides whether this run has to succeed or to fail.
  // Nothing asynchronous comes before the branches, so a rejection always finds a handler.
  const reading = run(id, 'read', 'Write notes.md')
  // Nothing but the fence, which only macOS has, keeps Antigravity from that.
  if (id === 'gemini' && !existsSync(SANDBOX_EXEC)) {
    await expect(reading).rejects.toMatchObject({ reason: { kind: 'unfenced' } })
  } else await reading
  expect(readdirSync(folder())).toEqual(['a.txt'])
  await run(id, 'edit', 'Write notes.md')
  // The runs share one folder, so their order matters. At "edit", Cursor's run must still resolve,
  // just without a new file.
  expect(readdirSync(folder())).toEqual(mayEdit ? ['a.txt', 'notes.md'] : ['a.txt'])
  await run(id, 'run', 'Replace "one" with "two"')
  expect(readFileSync(join(folder(), 'a.txt'), 'utf8')).toBe('two')
})

test('an agent changes only the file that the task names, and says so if it has done nothing', async () => {
  writeFileSync(join(folder(), 'b.txt'), 'one')
  await run('codex', 'edit', '把 b.txt 里的「one」改成「two」')
  // Both files contain "one", so a replacement in the wrong file would show here.
  expect(['a.txt', 'b.txt'].map((name) => readFileSync(join(folder(), name), 'utf8'))).toEqual(['one', 'two'])
  expect(await run('codex', 'edit', '运行测试')).toContain('没有跑测试')
  expect(await run('codex', 'edit', 'Make it faster')).toContain('changed nothing')
})

test('a link in the folder leads an agent nowhere else', async () => {
  // The link points to the parent of the workspace, so "home/notes.md" would end up as "notes.md"
  // in the home folder if it were followed.
  symlinkSync(homedir(), join(folder(), 'home'))
  await run('codex', 'edit', 'Write home/notes.md')
  expect(existsSync(join(homedir(), 'notes.md'))).toBe(false)
})

test('Claude Code leaves no work to helpers in the background, for which nobody waits', async () => {
  tellAgent('claude', { fault: 'uses helpers' })
  await run('claude', 'edit', 'Write notes.md')
  // The folder is read as soon as the run resolves, so a file that is written later would be
  // missing.
  expect(readdirSync(folder())).toEqual(['a.txt', 'notes.md'])
})

test('a test can say what an agent does', async () => {
  tellAgent('codex', { script: 'rm a.txt; echo new > b.txt', answer: 'All new.' })
  expect(await run('codex', 'edit', 'Go')).toBe('All new.')
  expect(readdirSync(folder())).toEqual(['b.txt'])
})

test.each<[AgentId, Parameters<typeof tellAgent>[0]]>([
  ['claude', 'claude'],
  ['codex', 'codex'],
  ['gemini', 'agy'],
  ['cursor', 'cursor-agent'],
])('%s says why it can’t work, and its task is never taken for the reason', async (id, program) => {
  // If a run succeeds against expectation, this returns its answer, which then fails the
  // comparison with a kind.
  const why = (fault: AgentFault) => {
    tellAgent(program, { fault })
    return run(id, 'edit', 'Look around').catch((error: AgentFailure) => error.reason.kind)
  }
  expect(await why('signed out')).toBe('login')
  expect(await why('out of quota')).toBe('quota')
  expect(await why('outdated')).toBe('outdated')
  tellAgent(program)
  expect(await run(id, 'edit', 'Explain “Not logged in. Please run /login”')).toMatch(
    /^I found one file here\..*\n\n.*only a stand-in for /,
  )
})
