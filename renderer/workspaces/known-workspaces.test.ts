/*
 * Runs the shared workspace list, the draft of the add form and the last-run line against a fake
 * core with a single workspace. The handlers read and change the core object, and its refuses flag
 * makes update and setCurrent fail. That object and the list carry over from test to test: the
 * third test needs the currentId that the first one has set.
 */
import { expect, test } from 'vitest'
import type { ListedWorkspace, WorkspaceLevel } from '../../src/shared/contract/workspaces.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { lastRunLine } from './last-run.ts'

const core: { level: WorkspaceLevel; name: string; currentId: string | null; refuses: boolean } = {
  level: 'run',
  name: 'app',
  currentId: null,
  refuses: false,
}
const stored = (): ListedWorkspace => ({
  id: 'a',
  path: '/app',
  createdAt: 0,
  missing: false,
  name: core.name,
  level: core.level,
})
function refuseOrDo<Value>(work: () => Value): Value {
  if (core.refuses) throw new Error('That workspace is gone.')
  return work()
}

/**
 * create ignores the wanted values and returns the stored workspace, just as for a folder that is
 * in the list already.
 */
const { toasts } = installFakeCore({
  'workspaces:list': () => ({ workspaces: [stored()], currentId: core.currentId }),
  'workspaces:pickFolder': () => '/app',
  'workspaces:create': stored,
  'workspaces:update': (_, { name = core.name, level = core.level }) =>
    refuseOrDo(() => {
      Object.assign(core, { name: name.trim(), level })
      return stored()
    }),
  'workspaces:setCurrent': (id) => refuseOrDo(() => void Object.assign(core, { currentId: id })),
})
const { addWorkspace, changeLevel, chooseForChat, loadWorkspaces, useWorkspaces } = await import(
  './known-workspaces.ts'
)
const { pickFolder, usePicked } = await import('./add-workspace.tsx')
const shown = () => useWorkspaces.getState()

test('a folder that is added again gets the rights that were chosen now', async () => {
  // The core still has the level "run", so addWorkspace has to send an update to get "read".
  expect(await addWorkspace({ path: '/app', name: ' app ', level: 'read' })).toBe(true)
  expect(shown()).toMatchObject({ workspaces: [{ level: 'read', name: 'app' }], currentId: 'a' })
  core.refuses = true
  // With "run" stored again, the update is needed once more, and this time it is refused.
  core.level = 'run'
  expect(await addWorkspace({ path: '/app', name: 'app', level: 'read' })).toBe(false)
  expect(toasts.at(-1)).toMatchObject({ tone: 'error', text: 'That workspace is gone.' })
  core.refuses = false
})

test('the form for a folder that is in the list already begins with its name and its level', async () => {
  Object.assign(core, { name: 'My app', level: 'edit' })
  await loadWorkspaces()
  await pickFolder()
  expect(usePicked.getState().picked).toEqual({ path: '/app', name: 'My app', level: 'edit' })
})

test('a level that the core has not stored is never shown', async () => {
  core.level = 'run'
  await loadWorkspaces()
  core.refuses = true
  const changing = changeLevel('a', 'read')
  // Checked before the await, to catch a level that is shown too early.
  expect(shown().workspaces?.[0]?.level).toBe('run')
  await changing
  expect(shown().workspaces?.[0]?.level).toBe('run')
  // The choice is shown as null at first, and the refusal brings "a" back.
  await chooseForChat(null)
  expect(shown().currentId).toBe('a')
  expect(toasts.at(-1)?.tone).toBe('error')
  core.refuses = false
})

test('a card tells when an agent has worked in the folder last', () => {
  const now = new Date(2026, 5, 10, 12)
  const MINUTE = 60_000
  const line = (minutes: number, changed = 0) =>
    lastRunLine(
      { ...stored(), lastRun: { at: now.getTime() - minutes * MINUTE, agent: 'codex', changed } },
      now,
      'en',
    )
  expect(lastRunLine(stored(), now, 'en')).toBe('No teammate has worked here yet')
  // A time in the future counts as just now, and 59.66 minutes become 1 h, not 60 min. 23 h 40 min
  // before noon on June 10 is 12:20 on June 9, which is shown as a date.
  expect([line(-5), line(59.66, 1), line(23 * 60 + 40, 2), line(59, 0)]).toEqual([
    'Last run: Codex CLI, just now',
    'Last run: Codex CLI, 1 h ago, changed 1 file',
    'Last run: Codex CLI, Jun 9, changed 2 files',
    'Last run: Codex CLI, 59 min ago',
  ])
})
