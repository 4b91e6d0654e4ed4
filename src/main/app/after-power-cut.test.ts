// What the user has deleted stays so after a power cut, and what has ended doesn't begin again.

import fs, { existsSync, mkdirSync, symlinkSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openSpace } from '../../testing/open-space.ts'
import { watchFlushes } from '../../testing/power-cut.ts'
import { readData, storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { signedOutSpace } from '../account/account-space.ts'
import { forgetAttachments } from '../chat/attachments.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { disconnectGoogle } from '../google/sign-out.ts'
import { deleteWikiPage } from '../knowledge/pages.ts'
import { deleteMeeting } from '../meetings/meeting-store.ts'
import { deleteMemory } from '../memory/change-memories.ts'
import { recordPendingRun } from '../turns/agent-runs/pending-run.ts'

useFreshHome()
useBareDesktop({
  windows: { all: () => [] },
  application: { resourcesFolder: '', applicationFolder: '', locale: () => 'en' },
})

const MEETING = '2026-09-16/10-00-00_sync'
const ATTACHED = 'chat-attachments/1-a/offer.txt'
const TOKEN = 'users/local/gws/token_cache.json'
let forget: () => void

test.each<[string, string, () => unknown]>([
  ['a deleted page', 'wiki/default/wiki/plan.md', () => deleteWikiPage('default', 'wiki/plan.md')],
  ['a deleted meeting', `data/note-taking/${MEETING}/session.json`, () => deleteMeeting(MEETING)],
  ['a deleted memory', 'memory/tea.md', () => deleteMemory('tea', 'user')],
  ['a file from a deleted message', ATTACHED, () => forgetAttachments([dataPath(ATTACHED)])],
  ['the sign-in with Google after a sign-out', TOKEN, () => disconnectGoogle()],
  ['the note of a run that has ended', 'bot/pending-run.json', () => forget()],
])('%s is not back after a power cut', async (_, path, remove) => {
  storeMeeting(MEETING)
  writeData('wiki/default/wiki/plan.md', '# Plan')
  writeData('memory/tea.md', '---\nname: tea\ndescription: Tea\ntype: preference\n---\n\nLikes tea.\n')
  writeData(ATTACHED, 'Offer')
  writeData(TOKEN, '{}')
  forget = recordPendingRun({ text: 'Tidy up', backend: 'codex', files: [], startedAt: Date.now() })
  const disk = await watchFlushes(dataPath())
  await remove()
  await vi.waitFor(() => expect(disk.unflushed()).not.toContain(dataPath(path)))
  disk.cutPower()
  expect(existsSync(dataPath(path))).toBe(false)
})

test('what comes back to the account after a log-out is there after a power cut, also on another disk', async () => {
  const otherDisk = join(homedir(), 'disk')
  mkdirSync(otherDisk)
  mkdirSync(dataPath('users', 'kim'), { recursive: true })
  symlinkSync(otherDisk, dataPath('users', 'kim', 'memory'))
  openSpace('kim')
  openSpace(signedOutSpace())
  writeData('memory/tea.md', 'Likes tea.')
  const { renameSync } = fs
  vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
    const isOther = [from, to].map((path) => fs.realpathSync(join(String(path), '..')).startsWith(otherDisk))
    if (isOther[0] !== isOther[1]) throw Object.assign(new Error('EXDEV'), { code: 'EXDEV' })
    renameSync(from, to)
  })
  const disk = await watchFlushes(homedir())
  openSpace('kim')
  vi.restoreAllMocks()
  disk.cutPower()
  expect(readData('memory/tea.md')).toBe('Likes tea.')
})
