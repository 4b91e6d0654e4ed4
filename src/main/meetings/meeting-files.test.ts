import { closeSync, existsSync, openSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { storeHealth } from './health.ts'
import { documentsFolder, storeDocumentTexts } from './meeting-documents.ts'
import { folderForId } from './meeting-folders.ts'
import { storeMeetingType } from './meeting-type.ts'
import { saveNoteImage } from './notes.ts'

useFreshHome()
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const ID = '2026-09-16/14-04-16_sync'

const replaced: [file: string, write: (version: number) => unknown][] = [
  ['health.json', (stalls) => storeHealth(ID, { stalls })],
  ['context.md', (version) => storeDocumentTexts(ID, `# Version ${version}`)],
  ['meeting-type.json', (version) => storeMeetingType(ID, version === 1 ? 'sales' : 'standup')],
]

test.each(replaced)(
  '%s is replaced as a whole, so a program that has the old file open can go on reading it',
  async (file, write) => {
    storeMeeting(ID)
    await write(1)
    const path = join(folderForId(ID), file)
    const old = readFileSync(path, 'utf8')
    const opened = openSync(path, 'r')
    await write(2)
    expect(readFileSync(path, 'utf8')).not.toBe(old)
    expect(readFileSync(opened, 'utf8')).toBe(old)
    closeSync(opened)
  },
)

test('late writes don’t bring back the folder of a deleted meeting', async () => {
  const late = [
    ...replaced.map(([, write]) => write),
    () => documentsFolder(ID),
    () => saveNoteImage(ID, 'data:image/png;base64,AAAA'),
  ]
  for (const write of late) {
    const isDone = (async () => write(1))().catch(() => {})
    await vi.runAllTimersAsync()
    await isDone
  }
  expect(existsSync(folderForId(ID))).toBe(false)
})
