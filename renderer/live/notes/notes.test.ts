/*
 * Runs the real notes store and the picture functions against a fake core, fake browser storage
 * and fake timers. Each test types into the pad, moves the clock and then compares the pad with
 * `disk`, which stands for what the core has stored. Reloading the page makes new modules but
 * keeps `disk` and the browser storage, so what survives is what the code had put there. A reload
 * also brings a new core in which saving works, so failures have to be set up again after it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'

const MONDAY = '2026-10-05/09-00-00_sync'
const TUESDAY = '2026-10-06/09-00-00_sync'

let core: ReturnType<typeof installFakeCore>
/** The notes that the core has stored, by meeting. */
let disk: Record<string, string>
/**
 * Loaded anew by `loadPage`, because the store and its save timer live in the module. A fixed
 * import would carry them from test to test.
 */
let pad: typeof import('./notes.ts')
let pictures: typeof import('./note-pictures.ts')

/**
 * The failed call leaves `disk` as it was, and `store` turns the error into the answer false.
 */
const failSaves = () => {
  core.answers['recording:saveNotes'] = () => {
    throw new Error('disk full')
  }
}
const allowSaves = () => {
  // The answer is the text as stored, which the pad then merges with what was typed during the
  // save.
  core.answers['recording:saveNotes'] = (id, text) => {
    disk[id] = text
    return text
  }
}

/** Loads the page again with the same browser storage, as after a reload or for the next meeting. */
async function loadPage() {
  // After this, the imports below run the modules again and start with a blank pad. The timers of
  // the old page have to go too, or its waiting save would still run.
  vi.resetModules()
  vi.clearAllTimers()
  // By default a meeting is answered with null, which `rescue` takes as deleted.
  core = installFakeCore({ 'recording:readNotes': (id) => disk[id] ?? '', 'meetings:get': () => null })
  allowSaves()
  pad = await import('./notes.ts')
  // Imported after the same reset as `pad`, so both work on one store.
  pictures = await import('./note-pictures.ts')
}

beforeEach(async () => {
  // The clock has to be fake before `loadPage`, which clears its timers. The storage is new for
  // each test but not for each reload.
  vi.useFakeTimers()
  disk = {}
  installFakeStorage()
  await loadPage()
})

const notes = () => pad.useNotes.getState().notes
/**
 * Moving the clock by nothing lets the promises of reading and saving settle, so the stored notes
 * are in the pad afterwards.
 */
const open = async (id: string | null) => {
  pad.openNotes(id)
  await vi.advanceTimersByTimeAsync(0)
}

test('notes are saved a moment after typing, to the meeting in which they were typed', async () => {
  disk[TUESDAY] = 'Agenda'
  await open(MONDAY)
  pad.onTextChange('Ask')
  pad.onTextChange('Ask Mia')
  // Every update of the recording names its meeting again.
  pad.openNotes(MONDAY)
  // The second change started the wait of 600 ms again: nothing is saved at 599, and one more
  // millisecond saves the last text.
  await vi.advanceTimersByTimeAsync(599)
  expect(disk).toEqual({ [TUESDAY]: 'Agenda' })
  await vi.advanceTimersByTimeAsync(1)
  expect(disk[MONDAY]).toBe('Ask Mia')

  pad.onTextChange('Ask Mia and Leo')
  // Opening another meeting saves the waiting text at once. The save picks up its meeting and text
  // before the pad is turned, so they don't land in the new one.
  await open(TUESDAY)
  expect(disk).toEqual({ [MONDAY]: 'Ask Mia and Leo', [TUESDAY]: 'Agenda' })
  expect(notes()).toBe('Agenda')
})

// Blank stored notes give way to the early text without empty lines. Otherwise the end of the
// stored text is trimmed and one empty line put between: "Agenda\n" becomes "Agenda\n\nTyped
// early". Image lines stay at the end, below both texts.
test.each([
  ['blank notes', '', 'Typed early'],
  ['other notes', 'Agenda\n', 'Agenda\n\nTyped early'],
  [
    'notes with a picture',
    'Agenda\n\n![image](images/note-1.png)\n',
    'Agenda\n\nTyped early\n\n![image](images/note-1.png)\n',
  ],
])('notes that are typed while the recording starts are added to %s', async (_, before, after) => {
  disk[MONDAY] = before
  await open(null)
  pad.onTextChange('Typed early')
  await open(MONDAY)
  expect(disk[MONDAY]).toBe(after)
  expect(notes()).toBe(after)
})

test('notes that are typed before the stored ones are loaded are added to them', async () => {
  const answer = Promise.withResolvers<string>()
  core.answers['recording:readNotes'] = () => answer.promise
  await open(MONDAY)
  pad.onTextChange('Quick')
  // The save after 600 ms finds the notes not loaded and reads them a second time. When both reads
  // are answered, the first one merges and the second sees `isLoaded` and just saves, so "Quick"
  // is added once.
  await vi.advanceTimersByTimeAsync(700)
  answer.resolve('Agenda')
  await vi.advanceTimersByTimeAsync(0)
  expect(disk[MONDAY]).toBe('Agenda\n\nQuick')
})

test('the notes of one meeting are not shown in the next one, even if they are loaded late', async () => {
  const agenda = Promise.withResolvers<string>()
  // Tuesday's notes never arrive, so any text in the pad could only be Monday's.
  core.answers['recording:readNotes'] = (id) => (id === MONDAY ? agenda.promise : new Promise(() => {}))
  await open(MONDAY)
  await open(TUESDAY)
  agenda.resolve('Agenda')
  await vi.advanceTimersByTimeAsync(0)
  expect(notes()).toBe('')
})

test('changes that are made to the notes elsewhere are merged with what the user types here', async () => {
  const stop = pad.followNotes()
  disk[MONDAY] = 'Agenda'
  await open(MONDAY)
  core.push('recording:notesChanged', { id: TUESDAY, text: 'Other' })
  expect(notes()).toBe('Agenda')
  core.push('recording:notesChanged', { id: MONDAY, text: 'Agenda\nFrom the page' })
  expect(notes()).toBe('Agenda\nFrom the page')
  // Text that was taken over unchanged must not be sent back, or two windows could keep answering
  // each other.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(core.asked).not.toContain('recording:saveNotes')

  // This change is still waiting to be saved when the other one arrives. The result has the first
  // line from here and the last one from elsewhere.
  pad.onTextChange('Agenda at nine\nFrom the page')
  core.push('recording:notesChanged', { id: MONDAY, text: 'Agenda\nFrom the page\nAnd more' })
  await vi.advanceTimersByTimeAsync(600)
  expect(disk[MONDAY]).toBe('Agenda at nine\nFrom the page\nAnd more')
  stop()
})

test('a letter that was typed and deleted again does not come back after a reload', async () => {
  disk[MONDAY] = 'Agenda'
  await open(MONDAY)
  pad.onTextChange('Agenda!')
  pad.onTextChange('Agenda')
  // The text is back to what was stored. `store` then forgets the copy kept for a reload, which
  // would otherwise be merged into the notes that change below.
  await vi.advanceTimersByTimeAsync(600)
  disk[MONDAY] = 'Agenda\nFrom the page'

  await loadPage()
  pad.keepSavingNotes()
  await vi.advanceTimersByTimeAsync(0)
  expect(disk[MONDAY]).toBe('Agenda\nFrom the page')
})

test('notes that can’t be saved are tried again until that works', async () => {
  const stop = pad.keepSavingNotes()
  await open(MONDAY)
  failSaves()
  pad.onTextChange('Budget')
  expect(await pad.flushNotes()).toBe(false)
  expect(pad.useNotes.getState().notesSaveError).toBe(true)
  // Nothing new was typed, and still nothing is saved.
  expect(await pad.flushNotes()).toBe(false)

  // `keepSavingNotes` retries every ten seconds while `notesSaveError` is set, so the next turn
  // saves without any typing.
  allowSaves()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(disk[MONDAY]).toBe('Budget')
  expect(pad.useNotes.getState().notesSaveError).toBe(false)
  expect(await pad.flushNotes()).toBe(true)
  stop()
})

test.each([
  ['replaces the text that the user had changed', 'Old', 'Newer'],
  [
    'is added to text that was written elsewhere since',
    'From the meeting page',
    'Newer\nFrom the meeting page',
  ],
])('unsaved text is still there after a reload, and %s', async (_, meanwhile, after) => {
  disk[MONDAY] = 'Old'
  await open(MONDAY)
  failSaves()
  pad.onTextChange('Newer')
  disk[MONDAY] = meanwhile

  // The reload comes before the save timer has run, so the copy in the browser storage is all that
  // is left of "Newer". It was kept with the text it was written over, "Old", which tells the
  // user's change from what others wrote.
  await loadPage()
  await open(MONDAY)
  expect(notes()).toBe(after)
  expect(disk[MONDAY]).toBe(after)
})

/** After a failed save, the core has the notes only in its memory. */
const keepInMemory = () => {
  // Reading gives "Budget" although `disk` lacks it, so text that was read is no proof that it was
  // stored. The meeting exists here, so its notes may not be given up.
  failSaves()
  core.answers['recording:readNotes'] = (id) => (id === MONDAY ? 'Budget' : '')
  core.answers['meetings:get'] = (id) => ({ id }) as MeetingRecord
}
const reopen = async (id: string) => {
  // The reload makes a new core that can save, so the failure has to be set up after it and before
  // the meeting is opened.
  await loadPage()
  keepInMemory()
  await open(id)
}

test.each([
  ['its window is loaded again', () => reopen(MONDAY)],
  ['another meeting begins', () => reopen(TUESDAY)],
  [
    'another window writes, too',
    () => core.push('recording:notesChanged', { id: MONDAY, text: 'Budget, Leo' }),
  ],
])(
  'notes that the core could not store are sent until they are on the disk, also when %s',
  async (_, meanwhile) => {
    pad.followNotes()
    await open(MONDAY)
    keepInMemory()
    pad.onTextChange('Budget')
    await pad.flushNotes()
    await meanwhile()
    pad.keepSavingNotes()
    await vi.advanceTimersByTimeAsync(20_000)
    allowSaves()
    await vi.advanceTimersByTimeAsync(10_000)
    expect(disk[MONDAY]).toMatch(/^Budget/)
    // Once the notes are stored, retrying has to end: six more turns in a minute may not ask the
    // core for anything.
    const asked = core.asked.length
    await vi.advanceTimersByTimeAsync(60_000)
    expect(core.asked).toHaveLength(asked)
  },
)

test('unsaved notes of an earlier meeting are saved later, unless that meeting was deleted', async () => {
  await open(MONDAY)
  failSaves()
  pad.onTextChange('Left behind')
  disk[MONDAY] = 'Changed since'

  await loadPage()
  failSaves()
  // A failed question is not the answer null. The meeting may still exist, so `rescue` keeps the
  // notes and tries again.
  core.answers['meetings:get'] = () => {
    throw new Error('away')
  }
  const stop = pad.keepSavingNotes()
  await vi.advanceTimersByTimeAsync(20_000)
  allowSaves()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(disk[MONDAY]).toBe('Left behind\nChanged since')
  stop()

  await open(TUESDAY)
  failSaves()
  pad.onTextChange('Gone')
  // The new core knows no meeting. The first retry can't save, learns that Tuesday's meeting is
  // gone and forgets its notes, so the following minute brings no more calls.
  await loadPage()
  failSaves()
  pad.keepSavingNotes()
  await vi.advanceTimersByTimeAsync(0)
  const asked = core.asked.length
  await vi.advanceTimersByTimeAsync(60_000)
  expect(core.asked).toHaveLength(asked)
})

test('notes that were typed for a recording that failed to start go to the next one, however late it comes', async () => {
  await open(null)
  pad.onTextChange('For the kickoff')
  await loadPage()
  // Three days pass after the reload, and the early notes may not expire in that time.
  await vi.advanceTimersByTimeAsync(3 * 24 * 3_600_000)
  await open(null)
  expect(notes()).toBe('For the kickoff')
  await open(MONDAY)
  expect(disk[MONDAY]).toBe('For the kickoff')
  // Monday took the early notes over, and they were forgotten then. They may not appear in a
  // second meeting.
  await open(TUESDAY)
  expect(notes()).toBe('')
})

test('up to four pasted pictures are added after the text, and can be removed and restored', async () => {
  vi.stubGlobal('FileReader', FakeReader)
  let count = 0
  core.answers['recording:saveNoteImage'] = () => `images/note-${++count}.png`
  await open(MONDAY)
  pad.onTextChange('Slides')
  await pictures.addNoteImages(Array.from({ length: 6 }, () => new File([], 'a.png')))
  expect(pad.useNotes.getState().imageError).toMatch(/^Only the first 4 pictures/)
  const all = notes()
  expect(all).toBe(`Slides\n\n${[1, 2, 3, 4].map((n) => `![image](images/note-${n}.png)`).join('\n')}\n`)
  pictures.removeNoteImage('images/note-2.png')
  expect(notes()).not.toContain('note-2')
  pictures.restoreNoteImage()
  expect(notes()).toBe(all)
  // With all pictures taken out, the empty line before them goes too, and the bare text is left.
  pictures.removeNoteImage('images/note-2.png')
  for (const n of [1, 3, 4]) pictures.removeNoteImage(`images/note-${n}.png`)
  expect(notes()).toBe('Slides')

  // A picture that is stored late is in the folder of the first meeting, so the notes of the next one don't get it.
  const saving = Promise.withResolvers<string>()
  core.answers['recording:saveNoteImage'] = () => saving.promise
  const adding = pictures.addNoteImages([new File([], 'b.png')])
  // The pad turns to Tuesday while the picture is still being saved. `addNoteImages` compares the
  // meeting after the save and leaves the notes alone.
  await open(TUESDAY)
  saving.resolve('images/note-9.png')
  await adding
  expect(notes()).toBe('')
})

test('the user is told why a picture was not added, without a warning about the notes', async () => {
  await open(null)
  await pictures.addNoteImages([new File([], 'a.png')])
  expect(pad.useNotes.getState().imageError).toMatch(/as soon as the recording runs/)

  // Not needed before this point, because without a meeting the picture is refused before it is
  // read.
  vi.stubGlobal('FileReader', FakeReader)
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await open(MONDAY)
  core.answers['recording:saveNoteImage'] = () => {
    // The text around the reason is what Electron adds to errors from the main process. It has to
    // be taken off before "not an image" can be matched with a sentence for the user.
    throw new Error("Error invoking remote method 'recording:saveNoteImage': Error: not an image")
  }
  await pictures.addNoteImages([new File([], 'a.heic')])
  expect(pad.useNotes.getState()).toMatchObject({
    imageError: expect.stringMatching(/PNG, JPEG, GIF and WebP/),
    imageBusy: false,
    notesSaveError: false,
  })
  await vi.advanceTimersByTimeAsync(10_000)
  expect(pad.useNotes.getState().imageError).toBeNull()

  // One byte over 12 MB. The core would still answer "not an image", so this message shows that
  // the size is checked before anything is sent.
  await pictures.addNoteImages([new File([new Uint8Array(12 * 1024 * 1024 + 1)], 'a.png')])
  expect(pad.useNotes.getState().imageError).toMatch(/too large — 12 MB is the most/)

  // A message that is already written for users is shown as it is, not replaced by the general
  // one.
  core.answers['recording:saveNoteImage'] = () => {
    throw new Error("Couldn't save that — the disk is full.")
  }
  await pictures.addNoteImages([new File([], 'a.png')])
  expect(pad.useNotes.getState().imageError).toBe("Couldn't save that — the disk is full.")
})

class FakeReader {
  result = 'data:image/png;base64,AA=='
  onload = () => {}
  readAsDataURL() {
    // Answers after the call has returned, as a real reader does, and without a timer that the
    // test would have to move.
    queueMicrotask(() => this.onload())
  }
}
