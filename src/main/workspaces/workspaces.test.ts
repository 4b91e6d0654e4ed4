import {
  existsSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { killAt } from '../../testing/kill-at.ts'
import { conversation } from '../chat/conversation.ts'
import { refuseReason } from './allowed-folder.ts'
import { adoptChanges, adoptionId, canRedo, redoChanges, undoChanges } from './apply-changes.ts'
import { takeBackInterrupted } from './folder-thread/replace-entries.ts'
import { undoRun } from './folder-thread/undo-and-adopt.ts'
import { writeArtifact } from './hand-off-file.ts'
import { snapshotFolder } from './in-thread.ts'
import { takeBackAllIn } from './interrupted-changes.ts'
import { copyExists, createCopy, pruneCopies, removeCopy } from './private-copies.ts'
import {
  diffSnapshot,
  diffsAsText,
  newSnapshotId,
  runDiffs,
  snapshotExists,
  takeSnapshot,
} from './snapshots.ts'
import { acquireWorkspaceLock, refuseWhileAtWork } from './workspace-lock.ts'
import {
  createWorkspace,
  ensureDefaultWorkspace,
  getWorkspace,
  listWorkspaces,
  recordWorkspaceRun,
  removeWorkspace,
  setCurrentWorkspace,
  updateWorkspace,
} from './workspaces.ts'

useFreshHome()
useBareDesktop({ application: { locale: () => 'en' }, windows: { all: () => [] } })

function folder(...parts: string[]): string {
  const path = join(homedir(), ...parts)
  mkdirSync(path, { recursive: true })
  return path
}

test('only folders with projects can become workspaces, and links count as what they lead to', () => {
  folder('.ssh')
  symlinkSync(join(homedir(), '.ssh'), join(folder('code'), 'keys'))
  folder('Library/CloudStorage/Dropbox/site')
  symlinkSync('Library/CloudStorage/Dropbox', join(homedir(), 'Dropbox'))
  const reasons = {
    '/': 'Pick a project folder, not your whole home folder.',
    '~': 'Pick a project folder, not your whole home folder.',
    '~/.ombrel/wiki': "Ombrel's own data folder can't be a workspace.",
    '~/..': 'Pick a folder inside your home folder, not above it.',
    '~/Library/Mobile Documents': 'That folder holds system or app data — pick a project folder instead.',
    '~/Library/Mobile Documents/com~apple~CloudDocs/site': null,
    '~/Library/Mobile Documents/iCloud~md~notes/Documents': null,
    '~/Library/Mobile Documents/iCloud~md~notes/Caches':
      'That folder holds system or app data — pick a project folder instead.',
    '~/Library/CloudStorage': 'That folder holds system or app data — pick a project folder instead.',
    '~/Library/CloudStorage/OneDrive-Northpine/site': null,
    // Dropbox leaves a link in the home folder.
    '~/Dropbox/site': null,
    '~/.config/tool': 'That folder holds system or app data — pick a project folder instead.',
    '~/code/keys': 'That folder holds system or app data — pick a project folder instead.',
    '/usr': 'Pick a folder inside your home folder.',
    '/usr/local/src': 'Pick a folder inside your home folder.',
    '/usrfoo': null,
    '~/code/app': null,
    '/Volumes/Work/app': null,
  }
  for (const [path, reason] of Object.entries(reasons)) {
    expect([path, refuseReason(path.replace('~', homedir()))]).toEqual([path, reason])
  }
})

test('the list keeps what the user has chosen for each folder', () => {
  vi.useFakeTimers({ toFake: ['Date'], now: 1000 })
  expect(() => createWorkspace({ path: join(homedir(), 'gone') })).toThrow("That folder isn't there any more")
  const one = createWorkspace({ path: `${folder('code', 'one')}/`, name: ' ', level: 'all' })
  expect(one).toMatchObject({ name: 'one', level: 'read', path: join(homedir(), 'code', 'one') })
  vi.setSystemTime(2000)
  const two = createWorkspace({ path: folder('two'), name: 'x'.repeat(70), level: 'run' })
  expect(createWorkspace({ path: one.path, name: 'Other', level: 'run' })).toEqual(one)
  expect([two.name.length, listWorkspaces().currentId]).toEqual([60, one.id])

  updateWorkspace(one.id, { name: ' ', level: 'everything' })
  expect(getWorkspace(one.id)).toEqual(one)
  expect(updateWorkspace(one.id, { name: 'First', level: 'edit' })).toMatchObject({
    name: 'First',
    level: 'edit',
  })
  expect(() => updateWorkspace('?', {})).toThrow('That workspace is gone.')

  vi.setSystemTime(3000)
  recordWorkspaceRun(one.id, { agent: 'codex', changed: 2 })
  rmSync(two.path, { recursive: true })
  expect(listWorkspaces().workspaces).toMatchObject([
    { id: one.id, missing: false, lastRun: { at: 3000, agent: 'codex', changed: 2 } },
    { id: two.id, missing: true },
  ])
  removeWorkspace(one.id)
  expect([listWorkspaces().currentId, existsSync(one.path)]).toEqual([null, true])
  setCurrentWorkspace(two.id)
  setCurrentWorkspace('?')
  expect(listWorkspaces().currentId).toBe(null)
  vi.useRealTimers()
})

test('there is always a default workspace', () => {
  const standard = ensureDefaultWorkspace()
  expect(standard).toMatchObject({ name: 'Ombrel', level: 'edit', path: join(homedir(), 'Ombrel') })
  expect(listWorkspaces().currentId).toBe(null)
  removeWorkspace(standard.id)
  expect(ensureDefaultWorkspace()).toMatchObject({ level: 'edit', isDefault: true })
})

test('a run can be seen, undone, and adopted from a private copy', async () => {
  const workspace = createWorkspace({ path: folder('app'), level: 'edit' })
  const file = join(workspace.path, 'a.txt')
  writeFileSync(file, 'one\ntwo\n')
  symlinkSync(file, join(workspace.path, 'link'))

  const copy = await createCopy(workspace, 'run')
  const { id, partial, files } = await takeSnapshot({ ...workspace, path: copy })
  expect([partial, files, snapshotExists(workspace.id, id)]).toEqual([false, 2, true])
  // The link leads to the file in the copy now.
  writeFileSync(join(copy, 'link'), 'one\nthree\n')
  expect(readFileSync(file, 'utf8')).toBe('one\ntwo\n')
  writeFileSync(join(copy, 'new'), '\0')
  const { changes } = await diffSnapshot({ ...workspace, path: copy }, id)
  expect(changes).toEqual([
    { path: 'a.txt', kind: 'modified' },
    { path: 'new', kind: 'added' },
  ])
  const diffs = await runDiffs(workspace, copy, id, changes)
  expect(diffsAsText(diffs)).toBe(
    '--- a.txt (modified)\n@@ -1,2 +1,2 @@\n one\n-two\n+three\n\n--- new (added)\n(binary file)',
  )

  const own = { snapshotId: id, newId: adoptionId(workspace.id) }
  writeFileSync(file, 'mine')
  const question = { needsConfirm: true, changedSince: ['a.txt'] }
  expect(await adoptChanges(workspace, copy, own)).toEqual(question)
  expect(await adoptChanges(workspace, copy, { ...own, isForced: true })).toEqual({
    changes,
    count: 2,
    truncated: false,
  })
  expect(readFileSync(file, 'utf8')).toBe('one\nthree\n')
  await removeCopy(workspace.id, 'run')
  expect(copyExists(copy)).toBe(false)

  expect(await undoChanges(workspace, own.newId)).toEqual({ restored: 2, failed: 0 })
  expect([readFileSync(file, 'utf8'), existsSync(join(workspace.path, 'new'))]).toEqual(['mine', false])
  writeFileSync(join(workspace.path, 'new'), 'made since')
  expect(await redoChanges(workspace, own.newId)).toEqual({ needsConfirm: true, changedSince: ['new'] })
  expect(readFileSync(file, 'utf8')).toBe('mine')
  rmSync(join(workspace.path, 'new'))
  // The records of later changes don't push out what a card can still bring back.
  for (let later = 0; later < 12; later++) {
    mkdirSync(snapshotFolder(workspace.id, `${newSnapshotId()}-replaced`))
  }
  await takeSnapshot(workspace, [own.newId])
  expect(await redoChanges(workspace, own.newId)).toEqual({ restored: 2, failed: 0 })
  expect([readFileSync(file, 'utf8'), readFileSync(join(workspace.path, 'new'), 'utf8')]).toEqual([
    'one\nthree\n',
    '\0',
  ])
  expect(canRedo(workspace.id, own.newId)).toBe(false)
  await expect(undoChanges(workspace, '1-abc')).rejects.toThrow('The snapshot for that run is gone')
})

test('the copies in a snapshot are on the disk before an agent begins, and its work when it ends', async () => {
  const [workspace, programs] = [createWorkspace({ path: folder('app'), level: 'edit' }), folder('programs')]
  writeFileSync(join(programs, 'sync'), '#!/bin/sh\necho "$*" >> "$HOME/flushed"\n', { mode: 0o755 })
  vi.stubEnv('PATH', `${programs}:${process.env.PATH}`)
  const flushed = () => readFileSync(join(homedir(), 'flushed'), 'utf8').trim().split('\n')
  const { id } = await takeSnapshot(workspace)
  expect(flushed()).toEqual([`-f ${snapshotFolder(workspace.id)}`])
  await diffSnapshot(workspace, id)
  expect(flushed()[1]).toBe(`-f ${workspace.path} ${snapshotFolder(workspace.id)}`)
  vi.unstubAllEnvs()
})

test('after a crash, the next start puts half undone files back and tells the user', async () => {
  const workspace = createWorkspace({ path: folder('app'), level: 'edit' })
  const path = (name: string) => join(workspace.path, name)
  for (const name of ['a', 'b']) writeFileSync(path(name), 'before')
  const { id } = await takeSnapshot(workspace)
  for (const name of ['a', 'b']) writeFileSync(path(name), 'by the agent')
  await diffSnapshot(workspace, id)
  const place = { root: workspace.path, snapshot: snapshotFolder(workspace.id, id), isForced: false }
  /** Kills the undo as soon as it has changed the first of the two files. */
  const crash = (id: string) => {
    const record = snapshotFolder(workspace.id, `${id}-replaced`)
    for (let moment = 1; ; moment++) {
      expect(killAt(moment, () => void undoRun({ ...place, record }))).toBe(true)
      if (existsSync(path('a')) && readFileSync(path('a'), 'utf8') === 'before') return
      takeBackInterrupted(record)
      rmSync(record, { recursive: true, force: true })
    }
  }

  const nextStart = () => takeBackAllIn(dirname(snapshotFolder(workspace.id)))
  crash('1-a')
  await nextStart()
  expect(['a', 'b'].map((name) => readFileSync(path(name), 'utf8'))).toEqual(['by the agent', 'by the agent'])
  crash('1-b')
  writeFileSync(path('a'), 'mine')
  await nextStart()
  await nextStart()
  expect(['a', 'b'].map((name) => readFileSync(path(name), 'utf8'))).toEqual(['mine', 'by the agent'])
  // The notice names the record that has the earlier version of "a".
  const record = snapshotFolder(workspace.id, '1-b-replaced')
  removeWorkspace(workspace.id)
  await vi.waitFor(() => expect(existsSync(snapshotFolder(workspace.id, id))).toBe(false))
  expect(existsSync(record)).toBe(true)
  const notices = (await conversation()).rows.map(({ content }) => content)
  expect(notices).toEqual([
    expect.stringContaining('so you can undo them again'),
    expect.stringContaining('- `a`'),
  ])
})

test('private copies are deleted after two days, unless an agent still works there', async () => {
  const workspace = createWorkspace({ path: folder('app') })
  // The deletion of the last one was interrupted.
  const hoursAgo = { old: 49, young: 47, busy: 49, 'half.deleted': 1 }
  for (const [run, hours] of Object.entries(hoursAgo)) {
    const at = Date.now() / 1000 - hours * 3600
    utimesSync(await createCopy(workspace, run), at, at)
  }
  const run = { id: 'old', agent: 'codex', task: '', state: 'done', startedAt: 0, steps: [] } as const
  const card = { ...run, steps: [], copy: { path: '/copy' } }
  const chat = await conversation()
  for (const run of [{ ...card, id: 'busy', state: 'running' as const }, card])
    await chat.add({ role: 'assistant', content: '', run, quotesOthers: false })
  await pruneCopies()
  expect(chat.rows.slice(-2).map(({ run }) => run!.copy!.missing)).toEqual([undefined, true])
  const left = Object.keys(hoursAgo).filter((run) =>
    copyExists(join(homedir(), 'Library/Application Support/Ombrel/workspace-copies', workspace.id, run)),
  )
  expect(left).toEqual(['young', 'busy'])
})

test('one at a time works in a workspace, and who waits is told', async () => {
  const order: string[] = []
  const work = async (name: string) => {
    const release = await acquireWorkspaceLock('w', () => order.push(`${name} waits`))
    order.push(name)
    await new Promise((resolve) => setTimeout(resolve, 5))
    release()
  }
  await Promise.all([work('a'), work('b'), work('c')])
  await work('d')
  expect(order).toEqual(['b waits', 'c waits', 'a', 'b', 'c', 'd'])
})

test('two agents don’t work at once in two folders when one contains the other, whatever their names', async () => {
  const inner = createWorkspace({ path: folder('shop', 'site') })
  const outer = createWorkspace({ path: folder('shop') })
  const other = createWorkspace({ path: folder('shop-2') })
  symlinkSync(inner.path, join(homedir(), 'link'))
  const linked = createWorkspace({ path: join(homedir(), 'link') })
  const waits: string[] = []
  const releases = [inner, outer, other, linked].map(({ id, name }) =>
    acquireWorkspaceLock(id, () => waits.push(name)),
  )
  ;(await releases[2]!)()
  for (const release of releases) (await release)()
  expect(waits).toEqual(['shop', 'link'])
})

test('an agent at work keeps its rights, so nobody can be shown others until it has ended', async () => {
  await refuseWhileAtWork('w')
  const release = await acquireWorkspaceLock('w')
  await expect(refuseWhileAtWork('w')).rejects.toThrow('A teammate is working there')
  release()
  await refuseWhileAtWork('w')

  // An agent that only reads needs no lock.
  const run = { id: 'r', agent: 'codex', task: '', state: 'running', startedAt: 0, steps: [] } as const
  const reading = { ...run, steps: [], workspace: { id: 'w', name: 'App' } }
  await (await conversation()).add({ role: 'assistant', content: '', run: reading, quotesOthers: false })
  await expect(refuseWhileAtWork('w')).rejects.toThrow('A teammate is working there')
  await refuseWhileAtWork('other')
})

test('hand-off files are never written through a link', () => {
  const outside = join(homedir(), '.zshrc')
  writeFileSync(outside, 'mine')
  const path = folder('cloned')
  expect(writeArtifact({ path, level: 'read' }, 'HANDOFF.md', 'x')).toBe(null)
  const file = join(folder('cloned', '.ombrel'), 'HANDOFF.md')
  symlinkSync(outside, file)
  expect(writeArtifact({ path, level: 'edit' }, 'HANDOFF.md', 'x')).toBe(file)
  expect([readFileSync(file, 'utf8'), lstatSync(file).isFile(), readFileSync(outside, 'utf8')]).toEqual([
    'x',
    true,
    'mine',
  ])

  rmSync(join(path, '.ombrel'), { recursive: true })
  symlinkSync(folder('elsewhere'), join(path, '.ombrel'))
  expect(writeArtifact({ path, level: 'run' }, 'HANDOFF.md', 'x')).toBe(null)
  expect(existsSync(join(homedir(), 'elsewhere', 'HANDOFF.md'))).toBe(false)
})

test('a text of changes names the files that have no place in it', () => {
  const diff = (path: string, length: number) => ({
    path,
    kind: 'modified' as const,
    diff: 'x'.repeat(length - `--- ${path} (modified)\n`.length),
    binary: false,
    tooLarge: false,
    added: 0,
    removed: 0,
  })
  const pieces = diffsAsText([diff('a', 60), diff('b', 60), diff('c', 30)], 100).split('\n\n')
  expect(pieces.map((piece) => piece.length)).toEqual([
    60,
    '--- b (modified)\n(diff omitted — packet full)'.length,
    30,
  ])
})
