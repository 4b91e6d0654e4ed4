/*
 * Checks what a finished or running agent task offers and does in the chat: the actions shown for
 * it, undoing and adopting its file changes, sending its task again, and the rows of its diff. The
 * tests share one fake core, whose `answers` stand in for the calls to the main process and whose
 * `toasts` collect what the user would be told. Each test sets the answers it needs before it
 * calls the code under test.
 */
import { expect, test } from 'vitest'
import type { AgentRun } from '../../../src/shared/contract/bot-chat.ts'
import type { RunFileDiff } from '../../../src/shared/contract/workspaces.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { diffRows } from './diff-rows.ts'

/**
 * The fake has to be in place before the modules that talk to the core are evaluated. Static
 * imports would run first, so these modules are imported with `await import` below.
 */
const core = installFakeCore({})
const { askAgain, changeFolder } = await import('./run-actions.ts')
const { loadWorkspaces } = await import('../../workspaces/known-workspaces.ts')
const { offeredActions } = await import('./offered-actions.ts')

/**
 * A finished run with a folder, a snapshot and one change. The cases below override single fields,
 * and a field given as `undefined` replaces the one set here.
 */
const done: AgentRun = {
  id: 'r',
  agent: 'codex',
  task: 'Fix it',
  state: 'done',
  startedAt: 1,
  steps: [],
  workspace: { id: 'w', name: 'app' },
  snapshotId: 's',
  changes: [{ path: 'a.ts', kind: 'modified' }],
}

test.each<[Partial<AgentRun>, string[]]>([
  [{}, ['view', 'undo']],
  [{ state: 'running' }, ['view']],
  [{ undone: true }, []],
  [{ undone: true, canRedo: true }, ['redo']],
  [{ noUndo: true }, ['view']],
  [{ snapshotId: undefined }, []],
  [{ changes: [] }, []],
  [{ copy: { path: '/copy' } }, ['view', 'adopt']],
  [{ copy: { path: '/copy', missing: true } }, []],
  [{ copy: { path: '/copy', adopted: true } }, ['view', 'undo']],
])('a run with %o offers %o', (fields, offered) => {
  // The filter keeps the order of the object's keys, so each case also fixes the order of the
  // actions, such as "view" before "undo".
  const actions = Object.entries(offeredActions({ ...done, ...fields }))
  expect(actions.filter(([, isOffered]) => isOffered).map(([action]) => action)).toEqual(offered)
})

test('an undo asks before it takes back what the user has changed, and says what went wrong', async () => {
  core.answers['workspaces:undoRun'] = (_, isForced) =>
    isForced ? { restored: 1, failed: 2 } : { needsConfirm: true, changedSince: ['a.ts'] }
  expect(await changeFolder('undo', 'r', false, 'en')).toEqual({ asks: ['a.ts'] })
  expect(core.toasts).toEqual([])
  expect(await changeFolder('undo', 'r', true, 'en')).toBe('done')

  // Wraps a message the way Electron words an error that comes back through `invoke`, so the code
  // under test has to find the code or text inside it.
  const refuse = (message: string) => () => {
    throw new Error(`Error invoking remote method 'workspaces:adoptRun': Error: ${message}`)
  }
  core.answers['workspaces:adoptRun'] = () => ({ applied: 0, failed: 1, inTheWay: ['a.ts'] })
  expect(await changeFolder('adopt', 'r', true, 'en')).toBe('failed')
  core.answers['workspaces:adoptRun'] = refuse('run:copy_gone')
  expect(await changeFolder('adopt', 'r', false, 'zh')).toBe('failed')
  core.answers['workspaces:adoptRun'] = refuse("EACCES: permission denied, open '/Users/maya/a'")
  expect(await changeFolder('adopt', 'r', false, 'en')).toBe('failed')
  // Five calls leave four toasts, as the one that only asks for confirmation shows none. The
  // system's error ends in the general text, without its path.
  expect(core.toasts.map(({ text, tone }) => `${tone}: ${text}`)).toEqual([
    'warning: Put back 1 file, 2 could not be',
    'error: Nothing was adopted, since this could not be replaced: a.ts',
    'error: 那份副本已经清理掉了（副本保留两天），没有可采用的了。',
    "error: Couldn't adopt that",
  ])
})

test('a task that is tried again stays in its folder, though the chat uses another one now', async () => {
  const sent: unknown[] = []
  core.answers['bot:send'] = ({ text, workspaceId }) => {
    sent.push([text, workspaceId])
    return { role: 'user', content: text, ts: 1 }
  }
  const workspace = { name: 'app', path: '/app', level: 'edit', createdAt: 1, missing: false } as const
  core.answers['workspaces:list'] = () => ({
    workspaces: [
      { ...workspace, id: 'w' },
      { ...workspace, id: 'other' },
    ],
    currentId: 'other',
  })
  // The list has to be loaded before the tasks are sent, since the third one depends on its folder
  // not being in it.
  await loadWorkspaces()
  await askAgain(done, 'codex')
  await askAgain({ ...done, workspace: undefined }, 'claude')
  await askAgain({ ...done, workspace: { id: 'removed', name: 'app' } }, 'codex')
  // The listed folder "w" wins over the current "other", a run without a folder sends none, and a
  // folder that is no longer listed gives way to the current one.
  expect(sent).toEqual([
    ['@codex Fix it', 'w'],
    ['@claude Fix it', undefined],
    ['@codex Fix it', 'other'],
  ])
})

test('a diff is shown with all its lines, and a file without lines with the reason', () => {
  const file = (fields: Partial<RunFileDiff>): RunFileDiff => ({
    path: 'a.ts',
    kind: 'modified',
    diff: '',
    binary: false,
    tooLarge: false,
    added: 0,
    removed: 0,
    ...fields,
  })
  const lines = Array.from({ length: 60 }, (_, line) => `+${line}`)
  const rows = diffRows([file({ diff: `${lines.join('\n')}\n` }), file({ binary: true }), file({})])
  // The 60 lines may be spread over several rows, but together they must be complete and in order,
  // with no empty line from the final line break.
  expect(rows.flatMap((row) => (row.kind === 'lines' ? row.lines : []))).toEqual(lines)
  expect(rows.flatMap((row) => (row.kind === 'note' ? row.note : []))).toEqual(['binary', 'same'])
})
