/*
 * Sends notes and pictures of one stored meeting through the notes module and checks what reaches
 * the disk, the local service and later reads. Tests queue replies with `answer`, write through
 * `changeNotes` or `saveNotes`, then compare the file, `readNotes` and the recorded requests. A
 * reply of 200 alone puts nothing on the disk, so tests that need the file write it themselves.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms, writeEndpoint } from '../../testing/local-programs.ts'
import { watchFlushes } from '../../testing/power-cut.ts'
import { storeMeeting } from '../../testing/stored-meeting.ts'
import { changeNotes, readNoteImage, readNotes, saveNoteImage, saveNotes } from './notes.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] } })

const id = '2026-10-02/10-00-00_pilot'
const PUT = `PUT /v1/note-taker/${id}/notes.md`
/**
 * A function, so that `homedir()` is asked during the test and not when the module loads.
 */
const inMeeting = (name: string) => join(homedir(), '.ombrel/data/note-taking', id, name)
const stored = () => readFileSync(inMeeting('notes.md'), 'utf8')

/** Replaces the notes, whatever they are. */
const write = (meeting: string, text: string) => changeNotes(meeting, () => text)

// A write to a meeting without a folder fails with 404, so the folder has to be there first.
beforeEach(() => storeMeeting(id))

test('the local service stores the notes, and Ombrel does so itself when the local service refuses or is away', async () => {
  // The replies are used in order: 200 for "taken", 500 for "refused".
  answer(PUT, { status: 200 }, { status: 500 })
  await write(id, 'taken')
  expect(requests.at(-1)).toMatchObject({ route: PUT, body: 'taken' })

  await write(id, 'refused')
  expect(stored()).toBe('refused')
  writeEndpoint('http://127.0.0.1:9/mcp')
  answer(PUT, { status: 401 })
  await write(id, '会议 — away')
  expect(stored()).toBe('会议 — away')
  expect(await readNotes(id)).toBe('会议 — away')
})

test('notes that the local service has stored are on the disk soon', async () => {
  const disk = await watchFlushes(inMeeting(''))
  // Plays the part of the service, whose reply of 200 claims that the file is written.
  writeFileSync(inMeeting('notes.md'), 'taken')
  answer(PUT, { status: 200 })
  await write(id, 'taken')
  await vi.waitFor(() => expect(disk.unflushed()).toEqual([]))
  disk.cutPower()
  expect(stored()).toBe('taken')
})

test('notes that can’t be stored are kept in memory until a later save succeeds', async () => {
  answer(PUT, { status: 507 })
  // A folder in the place of the file makes Ombrel's own write fail too, after the service has
  // refused with 507.
  mkdirSync(inMeeting('notes.md'))
  await expect(write(id, 'typed on a full disk')).rejects.toThrow('save notes HTTP 507')
  expect(await readNotes(id)).toBe('typed on a full disk')

  answer(PUT, { status: 200 })
  await write(id, 'typed on a full disk, and more')
  // The text in memory is gone after the successful save, and the disk still has only a folder
  // under that name, so nothing is left to read.
  expect(await readNotes(id)).toBe('')
})

test('notes in another encoding are read, or copied before they are replaced', async () => {
  writeFileSync(inMeeting('notes.md'), Buffer.from('\ufeffTür 5 — 会议', 'utf16le'))
  expect(await readNotes(id)).toBe('Tür 5 — 会议')

  // In Latin-1 the "ü" is the single byte FC, which is not valid UTF-8, and no byte order mark
  // tells the encoding. The old bytes must therefore survive in a copy.
  const latin = Buffer.from('Tür 5', 'latin1')
  writeFileSync(inMeeting('notes.md'), latin)
  answer(PUT, { status: 500 })
  await write(id, 'Tür 6')
  expect(stored()).toBe('Tür 6')
  const kept = readdirSync(inMeeting('')).find((name) => name.startsWith('notes.md.bad-'))!
  expect(readFileSync(inMeeting(kept))).toEqual(latin)
})

test('late notes don’t bring back a deleted meeting', async () => {
  const deleted = '2026-10-02/11-00-00_deleted'
  await expect(write(deleted, 'too late')).rejects.toThrow('save notes HTTP 404')
  expect(existsSync(join(homedir(), '.ombrel/data/note-taking', deleted))).toBe(false)
  await expect(write('../../outside', 'x')).rejects.toThrow('unsafe session id rejected')
})

test('an id can’t turn into another request to the local service', async () => {
  // URL parsers take "%2e%2e" for "..", so the percent sign itself must be escaped, as "%25". The
  // slashes of the id stay.
  await expect(write('%2e%2e/%2e%2e/v1/state?x=', 'x')).rejects.toThrow('save notes HTTP 404')
  expect(requests.at(-1)?.route).toBe('PUT /v1/note-taker/%252e%252e/%252e%252e/v1/state%3Fx%3D/notes.md')
})

test('what several windows write at the same time is merged, however long the first save takes', async () => {
  let release = () => {}
  const isHeld = new Promise<void>((resolve) => {
    release = resolve
  })
  const writes = ({ body }: { body: string }) => {
    writeFileSync(inMeeting('notes.md'), body)
    return { status: 200 }
  }
  answer(
    PUT,
    async (asked) => {
      await isHeld
      return writes(asked)
    },
    writes,
  )
  writeFileSync(inMeeting('notes.md'), 'Agenda')
  // The last argument holds the texts that the edit may be based on. Both windows started from
  // "Agenda", so neither may erase the other's line.
  const live = saveNotes(id, 'Agenda\nlive', ['Agenda'])
  const page = [
    saveNotes(id, 'Agenda\npage', ['Agenda']),
    saveNotes(id, 'Agenda\npage, complete', ['Agenda\npage', 'Agenda']),
  ]
  // Read without `await` while the first save is still held: the merged text must already be
  // visible.
  expect(readNotes(id)).toBe('Agenda\npage, complete\nlive')
  release()
  expect(await Promise.all([live, ...page])).toEqual(Array(3).fill(readNotes(id)))
  expect(stored()).toBe('Agenda\npage, complete\nlive')
})

test('a pasted picture is stored under a new name and can be read again', async () => {
  const png = `data:image/png;base64,${Buffer.from('picture').toString('base64')}`
  const path = await saveNoteImage(id, png)
  expect(path).toMatch(/^images\/note-[\w-]+\.png$/)
  expect(readFileSync(inMeeting(path), 'utf8')).toBe('picture')
  expect(await readNoteImage(id, path)).toBe(png)
  expect(await saveNoteImage(id, png.replace('png', 'jpg'))).toMatch(/\.jpeg$/)

  // The limit counts decoded bytes: 12,582,912 pass and one more is refused, though the base64
  // text is a third longer.
  const sized = (bytes: number) => `data:image/webp;base64,${Buffer.alloc(bytes).toString('base64')}`
  await saveNoteImage(id, sized(12 * 1024 * 1024))
  for (const [dataUrl, why] of [
    [sized(12 * 1024 * 1024 + 1), 'image too large (12 MB max)'],
    ['data:image/svg+xml;base64,AAAA', 'not an image'],
    ['data:image/png;base64,', 'not an image'],
    ['data:image/png;base64,<script>', 'not an image'],
  ] as const) {
    await expect(saveNoteImage(id, dataUrl)).rejects.toThrow(why)
  }
  // One climbs out with "..", one names a subfolder, and one lies outside `images`.
  for (const bad of ['images/note-a/../../session.json', 'images/note-a/b.png', 'session.json']) {
    await expect(readNoteImage(id, bad)).rejects.toThrow('bad image path')
  }
})
