import { existsSync, readdirSync, readFileSync, renameSync, symlinkSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { beforeEach, expect, test, vi } from 'vitest'
import { tellAgent } from '../../../../stand-ins/testing.ts'
import type { AgentRun } from '../../../shared/contract/bot-chat.ts'
import type { Workspace } from '../../../shared/contract/workspaces.ts'
import { agentTurn, siteFolder, useAgents } from '../../../testing/agent-turn.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import { writeProgram } from '../../../testing/mac.ts'
import { IN_HOUSE, saying } from '../../../testing/models.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { detectAgents } from '../../agents/find-agents.ts'
import { cardOf } from '../../chat/run-cards.ts'
import { undoChanges } from '../../workspaces/apply-changes.ts'
import { acquireWorkspaceLock } from '../../workspaces/workspace-lock.ts'
import { getWorkspace, updateWorkspace } from '../../workspaces/workspaces.ts'
import { isOutOfQuota } from './leg-failure.ts'
import { takePendingRun } from './pending-run.ts'
import { postCard, withCard } from './run-card.ts'
import { runAgentLeg } from './run-leg.ts'
import { undoRunChanges } from './undo-run.ts'

useFreshHome()
useLocalPrograms()
useAgents()
useBareDesktop({ windows: { all: () => [] } })

const folder = siteFolder
let turn: ReturnType<typeof agentTurn>
let workspace: Workspace

// The model's canned words can only come from the write-up, so a reply of "Written up." shows that
// the leg got that far and didn't throw.
beforeEach(() => {
  answer(IN_HOUSE, saying('Written up.'))
  turn = agentTurn()
  workspace = turn.workspace!
})

/** Runs an agent with a card, and returns its reply or error and the card. */
async function run(agent: AgentRun['agent'], isResumable = false) {
  const { id } = await postCard(turn, { agent, task: 'Tidy up' })
  const card = (await cardOf(id))!
  // An error becomes the reply, so that a test of a failing run can still look at its card.
  // `reply` is then an `Error` and not a string.
  const reply = await withCard(turn, card, () =>
    runAgentLeg(turn, { agent, task: 'Tidy up', run: card, isResumable }),
  ).catch((error: Error) => error)
  // The card is read again, since the one from above was read before the run and lacks what the
  // run has stored.
  return { reply, card: (await cardOf(id))! }
}

/**
 * One deletion and one addition, so a run with this script counts two changes.
 */
const CHANGE = { script: 'rm a.txt; echo new > b.txt' }

test('a run shows on its card what it has done and changed, and can be undone', async () => {
  tellAgent('codex', CHANGE)
  const { reply, card } = await run('codex')
  expect(reply).toBe('Written up.')
  expect(card).toMatchObject({
    state: 'done',
    steps: [expect.stringContaining('a.txt'), expect.stringContaining('rm a.txt')],
    noUndo: false,
    changes: [
      { path: 'a.txt', kind: 'deleted' },
      { path: 'b.txt', kind: 'added' },
    ],
  })
  // What the agent was told about the user isn't in the log.
  expect(readFileSync(card.logPath!, 'utf8')).toContain('\n--- task (tail)\nTidy up\n')
  expect(getWorkspace(workspace.id)?.lastRun).toMatchObject({ agent: 'codex', changed: 2 })
  await undoChanges(workspace, card.snapshotId!)
  expect(readdirSync(folder())).toEqual(['a.txt'])
})

test.each(['out of quota', 'signed out', 'outdated', 'crashes', 'runs out'] as const)(
  'every agent that %s fails, and says so',
  async (fault) => {
    // The key is the agent as a run names it, and the value is the program that stands in for it,
    // which differs for gemini and cursor.
    const programs = { claude: 'claude', codex: 'codex', gemini: 'agy', cursor: 'cursor-agent' } as const
    const agents = Object.keys(programs) as AgentRun['agent'][]
    for (const agent of agents) tellAgent(programs[agent], { fault })
    const seen = []
    for (const agent of agents) {
      const { reply, card } = await run(agent)
      expect(card).toMatchObject({ agent, state: 'failed' })
      // `isOutOfQuota` gets the caught error, as `run` returns it in place of a reply.
      seen.push([agent, isOutOfQuota(reply), card.error])
    }
    const lines = {
      'out of quota': /^Out of quota/,
      'runs out': /^Out of quota/,
      'signed out': /^Needs sign-in/,
      outdated: /^Too old/,
      crashes: /didn't come through this time$/,
    }
    // Both ways of meeting the quota must be told apart from the other faults, whether the agent
    // stops at the outset or, as with "runs out", after it has done some work.
    const isQuota = fault === 'out of quota' || fault === 'runs out'
    expect(seen).toEqual(agents.map((agent) => [agent, isQuota, expect.stringMatching(lines[fault])]))
  },
)

test('a run isn’t done if none of the changes that the agent wanted was possible, but its answer counts', async () => {
  // The agent asks for one edit, is told that it failed, and still ends with a normal result. So
  // its words reach the write-up, while the card, which has no changes, gets the error.
  const events = [
    { type: 'assistant', message: { content: [{ type: 'tool_use', id: '1', name: 'Edit', input: {} }] } },
    { type: 'user', message: { content: [{ type: 'tool_result', tool_use_id: '1', is_error: true }] } },
    { type: 'result', result: 'I may not change a.txt.' },
  ]
  const agents = join(homedir(), 'agents')
  writeProgram(join(agents, 'claude'), `echo '${events.map((event) => JSON.stringify(event)).join('\n')}'`)
  vi.stubEnv('OMBREL_AGENTS', agents)
  // This has to follow the two lines above: the program must exist and the variable must point to
  // its folder before agents are looked for.
  await detectAgents(true)
  const { reply, card } = await run('claude')
  expect(reply).toBe('Written up.')
  expect(card).toMatchObject({ state: 'failed', error: expect.stringContaining('none of its changes') })
})

test('a command that has failed isn’t shown as if it had done its work', async () => {
  for (const agent of ['claude', 'codex'] as const) {
    // There is no nothing.txt in the folder, so the command ends with an error though the agent
    // itself goes on.
    tellAgent(agent, { script: 'cat nothing.txt' })
    expect((await run(agent)).card.steps.at(-1)).toBe('Ran cat nothing.txt, which failed')
  }
})

// The first script puts out 600,000 characters without a line break and then sleeps. The second
// says something and exits with 139, which is what a shell reports for a segmentation fault (128 +
// signal 11).
test.each([
  ['was stopped', 'head -c 600000 /dev/zero | tr "\\0" x; sleep 30'],
  ['has crashed', 'echo "I have begun."; exit 139'],
])('a run that %s in its middle isn’t shown as done, and who writes the reply knows', async (_, script) => {
  const agents = join(homedir(), 'agents')
  writeProgram(join(agents, 'cursor-agent'), script)
  vi.stubEnv('OMBREL_AGENTS', agents)
  await detectAgents(true)
  const { reply, card } = await run('cursor')
  expect(reply).toBe('Written up.')
  const why = 'It ended too early, so this may not be all'
  expect(card).toMatchObject({ state: 'failed', error: why })
  // The last request is the one for the write-up. `runLeg` puts the reason in front of the
  // findings of a run that was cut off, so the model can pass it on.
  expect(requests.at(-1)?.body.includes(why)).toBe(true)
})

test('what an agent has changed before its quota ended is undone together with the work of the next one', async () => {
  tellAgent('codex', { ...CHANGE, fault: 'runs out' })
  const { card } = await run('codex')
  // The script has done its work before the quota ends, so the failed card already holds both
  // changes.
  expect(card.changes).toHaveLength(2)
  tellAgent('claude', { script: 'echo more > c.txt' })
  // The second agent gets the same card. Its one change has to join the two from before, and the
  // card's snapshot must still be of the folder as it was before the first agent.
  await withCard(turn, card, () => runAgentLeg(turn, { agent: 'claude', task: 'Tidy up', run: card }))
  const after = (await cardOf(card.id))!
  expect(after.changes?.map(({ path }) => path)).toEqual(['a.txt', 'b.txt', 'c.txt'])
  await undoChanges(workspace, after.snapshotId!)
  expect(readdirSync(folder())).toEqual(['a.txt'])
})

test('a folder that an agent has deleted comes back with an undo', async () => {
  tellAgent('codex', { script: 'rm -rf "$PWD"' })
  const { card } = await run('codex')
  // The card lists the file that was lost, although the folder to compare with no longer exists.
  expect([existsSync(folder()), card.changes]).toEqual([false, [{ path: 'a.txt', kind: 'deleted' }]])
  expect(await undoRunChanges(card.id)).toEqual({ restored: 1, failed: 0 })
  expect(readFileSync(join(folder(), 'a.txt'), 'utf8')).toBe('one')

  tellAgent('codex', CHANGE)
  const { card: later } = await run('codex')
  // This time the folder disappears after the run has ended. The undo must then refuse, and not
  // make a new folder at the old path.
  renameSync(folder(), `${folder()} moved`)
  await expect(undoRunChanges(later.id)).rejects.toThrow('run:ws_missing')
  expect(existsSync(folder())).toBe(false)
})

test('an agent also works where its changes can’t be undone, and the card says so', async () => {
  // A file now stands where the folder for the snapshots would be, so no snapshot can be made.
  writeData('bot/workspace-snapshots', 'no folder')
  tellAgent('codex', CHANGE)
  const { card } = await run('codex')
  expect(card).toMatchObject({ state: 'done', noUndo: true })
  expect(card.snapshotId).toBeUndefined()
  expect(readdirSync(folder())).toEqual(['b.txt'])
})

test('a cancelled run ends at once, shows what it has changed, and gives the folder free', async () => {
  tellAgent('codex', { script: 'echo new > b.txt; sleep 60' })
  const running = run('codex', true)
  // The cancellation must come after the change, or there would be nothing for the card to show.
  // The sleep keeps the agent busy until then.
  while (!existsSync(join(folder(), 'b.txt'))) await wait(20)
  turn.cancel()
  const { card } = await running
  expect(card).toMatchObject({ state: 'cancelled', changes: [{ path: 'b.txt', kind: 'added' }] })
  // The run was resumable, but `runAgentLeg` forgets it in its `finally`, so a cancelled run
  // doesn't start again by itself.
  expect(takePendingRun()).toBeNull()
  // The callback fails the test if the lock has to be waited for, so the run must have released it
  // by now.
  const release = await acquireWorkspaceLock(workspace.id, () => expect.unreachable())
  release()
})

test('a run waits for others in the same folder, and can be cancelled meanwhile', async () => {
  // The test holds the lock itself, in place of another run in that folder.
  const release = await acquireWorkspaceLock(workspace.id)
  const waiting = run('codex')
  // This status shows that the run has reached the lock. A cancellation before that would not test
  // the waiting.
  while (!turn.statuses.includes('Waiting for another teammate to finish in "Site"…')) await wait(10)
  turn.cancel()
  expect((await waiting).card.state).toBe('cancelled')
  release()
  ;(await acquireWorkspaceLock(workspace.id))()
  expect(readFileSync(join(folder(), 'a.txt'), 'utf8')).toBe('one')
})

test('a run can be resumed only while it runs', async () => {
  // The record is gone once the run ends, so the agent copies it into its folder while it works.
  tellAgent('codex', { script: 'cp "$HOME/.ombrel/bot/pending-run.json" seen.json' })
  const { card } = await run('codex', true)
  const pending = JSON.parse(readFileSync(join(folder(), 'seen.json'), 'utf8'))
  expect(pending).toMatchObject({
    text: 'Tidy up',
    backend: 'codex',
    workspaceId: workspace.id,
    runId: card.id,
  })
  expect(takePendingRun()).toBeNull()
})

test('an agent may only read once the user has lowered the level, even in a turn that had begun before', async () => {
  // Only the stored workspace changes, and `turn.workspace` keeps its old level. `runLeg` has to
  // ask for the present level before the agent begins.
  updateWorkspace(workspace.id, { level: 'read' })
  tellAgent('codex', undefined)
  const { card } = await run('codex')
  expect(readFileSync(card.logPath!, 'utf8')).toContain('workspace level: read')
  expect(readdirSync(folder())).toEqual(['a.txt'])
})

test('an agent that may only read changes nothing, and one whose folder is gone doesn’t begin', async () => {
  // Here the turn itself carries the lower level, unlike in the test before.
  turn = { ...turn, workspace: { ...workspace, level: 'read' } }
  tellAgent('claude', undefined)
  const { card } = await run('claude')
  expect(card).toMatchObject({ state: 'done' })
  expect(card.snapshotId).toBeUndefined()
  symlinkSync(homedir(), join(homedir(), 'linked'))
  // Nothing exists at the first path, while the second is a link to the home folder, which isn't
  // allowed as a workspace. Both are turned down before the agent gets a prompt.
  for (const name of ['gone', 'linked']) {
    turn = { ...turn, workspace: { ...workspace, path: join(homedir(), name) } }
    expect((await run('claude')).card.error).toMatch(/^The folder of workspace "Site" isn't there any more/)
  }
})
