/*
 * Runs the page of a meeting against a fake core and checks what its store then holds. The core
 * answers from the maps `stored` and `notes`, which a test changes to play what happens outside
 * the page; it replaces or deletes single answers to make the core slow or let it refuse. Messages
 * from the core are pushed by hand. The modules of the page are loaded afresh for each test, after
 * the fakes are installed. Loading them once more within a test plays a new window, which finds
 * the storage and the core as the last window left them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { FinalizeResult, MeetingHead, MeetingRecord } from '../../../src/shared/contract/meetings.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { installFakeStorage } from '../../testing/fake-storage.ts'
import { meetingRecord } from '../../testing/meeting-record.ts'

const ID = 'a'
let stored: Map<string, MeetingRecord>
let notes: Map<string, string>
let core: ReturnType<typeof installFakeCore>
/**
 * These are filled by loadWindow. A static import would hold on to the modules of the first
 * window, whose store the later ones don't share.
 */
let openPage: typeof import('./open-page.ts').openPage
let edits: typeof import('./editing/title-edit.ts') &
  typeof import('./editing/summary-edit.ts') &
  typeof import('./editing/notes-edit.ts')
let runs: typeof import('./summary/request-summary.ts')
let usePage: typeof import('./page-state.ts').usePage
let summaryView: typeof import('./summary/summary-view.ts').summaryView

/**
 * The segments have to be undefined, not an empty list, because the page tells by this whether the
 * transcript has arrived. A deleted meeting stays null.
 */
const headOf = (meeting: MeetingRecord | null): MeetingHead | null =>
  meeting && ({ ...meeting, segments: undefined, transcriptRaw: undefined } as MeetingHead)
/**
 * Plays a request that is still open when its window ends, so that it neither succeeds nor fails.
 */
const neverAnswered = () => new Promise<never>(() => {})
const saveNotes = (id: string, text: string) => {
  notes.set(id, text)
  return text
}

beforeEach(async () => {
  installFakeStorage()
  stored = new Map([
    [ID, meetingRecord({ id: ID, title: 'First', summary: 'Old words' })],
    ['b', meetingRecord({ id: 'b', title: 'Second' })],
  ])
  notes = new Map([[ID, 'Written before']])
  // By default no summary is owed and no item is picked. Saving a title or a summary has no answer
  // here and is therefore refused, which several tests rely on.
  core = installFakeCore({
    'meetings:get': (id) => stored.get(id) ?? null,
    'meetings:head': (id) => headOf(stored.get(id) ?? null),
    'meetings:ensureFinalize': () => ({ source: 'none', generated: false }),
    'meetings:actionPicks': () => ({ checked: {}, todos: {}, legacy: false }),
    'recording:readNotes': (id) => notes.get(id) ?? '',
    'recording:saveNotes': saveNotes,
  })
  await loadWindow()
})

async function loadWindow() {
  // Empties whatever the modules keep in memory, such as the store and the cache of meetings. The
  // fake storage isn't touched, so unsaved edits survive. All imports below come after the same
  // reset and thus share one store.
  vi.resetModules()
  ;({ openPage } = await import('./open-page.ts'))
  ;({ usePage } = await import('./page-state.ts'))
  ;({ summaryView } = await import('./summary/summary-view.ts'))
  edits = {
    ...(await import('./editing/title-edit.ts')),
    ...(await import('./editing/summary-edit.ts')),
    ...(await import('./editing/notes-edit.ts')),
  }
  runs = await import('./summary/request-summary.ts')
}

afterEach(() => void vi.useRealTimers())

const page = () => usePage.getState()
const asked = (channel: string) => core.asked.filter((one) => one === channel).length
/**
 * An empty object matches any meeting but not null, so this also waits until the meeting is there.
 */
const settled = () =>
  vi.waitFor(() => expect(page()).toMatchObject({ isAwaitingSummary: false, meeting: {} }))

async function open(id = ID) {
  const leave = openPage(id)
  // The notes are read separately from the meeting, so both have to be waited for.
  await vi.waitFor(() => expect(page().notes).not.toBeNull())
  await settled()
  return leave
}

test('shows a meeting before its transcript has arrived', async () => {
  const segments = [{ channel: 'mic', text: 'We said that the price goes up.' }]
  const whole = meetingRecord({
    id: ID,
    title: 'First',
    actionItems: ['Tell Ana that the price goes up'],
    segments,
  })
  const arriving = Promise.withResolvers<MeetingRecord>()
  stored.set(ID, whole)
  notes.set(ID, 'Tell Ana that the price goes up')
  // Only the whole meeting is held back. The head is answered at once, so the title and the notes
  // can appear while the segments are still undefined.
  core.answers['meetings:get'] = () => arriving.promise
  openPage(ID)
  await vi.waitFor(() => expect(page()).toMatchObject({ meeting: { title: 'First' }, notes: notes.get(ID) }))
  expect(page().meeting?.segments).toBeUndefined()

  arriving.resolve(whole)
  await vi.waitFor(() => expect(page().meeting?.segments).toEqual(segments))
})

test('ignores a late answer for a meeting that is no longer shown', async () => {
  const late = Promise.withResolvers<MeetingRecord>()
  core.answers['meetings:get'] = (id) => (id === ID ? late.promise : stored.get(id)!)
  // Opens the page and leaves it in the same step, before any answer can have arrived.
  openPage(ID)()
  await open('b')
  late.resolve(stored.get(ID)!)
  // The answer goes through several promises before it reaches the page.
  await new Promise((resolve) => setTimeout(resolve))
  expect(page()).toMatchObject({ id: 'b', meeting: { title: 'Second' }, isAwaitingSummary: false })
})

test('keeps the answer to the latest request, whichever comes last', async () => {
  await open()
  const [first, second] = [Promise.withResolvers<MeetingRecord>(), Promise.withResolvers<MeetingRecord>()]
  // Each message makes the page read the meeting again, so the first reading waits for `first` and
  // the second for `second`. They are then answered in reverse, and the older answer must not
  // bring back "Old words".
  for (const answer of [first, second]) {
    core.answers['meetings:get'] = () => answer.promise
    core.push('meetings:summaryUpdated', { id: ID })
  }
  second.resolve({ ...stored.get(ID)!, summary: 'New words' })
  await vi.waitFor(() => expect(page().meeting?.summary).toBe('New words'))
  first.resolve(stored.get(ID)!)
  // Gives the old answer time to get through. Without the wait the check would pass before the
  // answer could do any harm.
  await new Promise((resolve) => setTimeout(resolve))
  expect(page().meeting?.summary).toBe('New words')
})

test('shows a meeting at once when it is opened again, and says when it has been deleted', async () => {
  const leave = await open()
  leave()
  // Leaving the page saves the notes, but since nothing was typed, nothing may be sent.
  expect(core.asked).not.toContain('recording:saveNotes')
  openPage(ID)
  // There is no await after opening, so these values can't come from a new answer: the meeting is
  // taken from the cache and the notes from what is known to be at the core.
  expect(page()).toMatchObject({ meeting: { title: 'First' }, notes: 'Written before' })

  stored.delete(ID)
  // The message about the other meeting is ignored. The one about this meeting leads to a reading
  // that returns null, which marks it as missing.
  core.push('meetings:summaryUpdated', { id: 'b' })
  core.push('meetings:summaryUpdated', { id: ID })
  await vi.waitFor(() => expect(page()).toMatchObject({ isMissing: true, meeting: null }))
})

const failed = (reason: FinalizeResult['reason']): FinalizeResult => ({
  source: 'none',
  generated: false,
  reason,
})

// Each row has a name, changes to the record, the answer to the request, and what is shown in the
// end. A summary that exists wins over a refusal, and so does the remark that too little was said.
// An answer without a reason is no failure. While a meeting is being recorded, its state counts,
// not the answer.
test.each<[string, Partial<MeetingRecord>, FinalizeResult, string]>([
  ['signed out', {}, failed('auth'), 'failed'],
  ['refused, with a summary', { summary: 'Text' }, failed('allowance'), 'summary'],
  ['too little was said', { summaryTooShort: true }, failed('error'), 'too short'],
  ['nothing owed', {}, { source: 'none', generated: false }, 'none'],
  ['recording', { status: 'recording', endedAt: undefined }, failed('error'), 'after the meeting'],
  [
    'recording, with a summary',
    { status: 'starting', endedAt: undefined, summary: 'x' },
    failed('error'),
    'read-only',
  ],
])('shows in the place of the summary what holds for a meeting: %s', async (_, changes, result, expected) => {
  stored.set(ID, meetingRecord({ id: ID, ...changes }))
  const answer = Promise.withResolvers<FinalizeResult>()
  core.answers['meetings:ensureFinalize'] = () => answer.promise
  openPage(ID)
  await vi.waitFor(() => expect(asked('meetings:ensureFinalize')).toBe(1))
  // The answer is held back so that the time of waiting can be seen, too. Meetings that have a
  // summary or are still being recorded are left out, as they don't show "writing".
  if (!changes.summary && !changes.status) expect(summaryView(page())).toBe('writing')
  answer.resolve(result)
  await vi.waitFor(() => expect(summaryView(page())).toBe(expected))
})

test('requests the summary of a meeting that ends while its page is open', async () => {
  stored.set(ID, meetingRecord({ id: ID, status: 'recording', endedAt: undefined }))
  await open()
  expect(summaryView(page())).toBe('after the meeting')
  expect(runs.canRegenerate(page())).toBe(false)

  stored.set(ID, meetingRecord({ id: ID }))
  core.answers['meetings:ensureFinalize'] = () => failed('error')
  // The page waits for SETTLE_MS after the end of a recording, and fake timers let the test step
  // over that time.
  vi.useFakeTimers()
  const reads = asked('meetings:get')
  // The session is still that of the open meeting, so the page must not read anything. Only the
  // update without a session, further down, counts as the end.
  core.push('recording:update', {
    state: { recording: true, session: { id: ID, title: 'First' } },
    segments: [],
  })
  await vi.advanceTimersByTimeAsync(1500)
  expect(asked('meetings:get')).toBe(reads)
  core.push('recording:update', { state: { recording: false }, segments: [] })
  await vi.advanceTimersByTimeAsync(1500)
  // The page now holds the ended meeting, has requested its summary and was refused, all without
  // being opened again.
  expect(summaryView(page())).toBe('failed')
  expect(runs.canRegenerate(page())).toBe(true)
})

test('says how the request for a new summary has ended', async () => {
  await open()
  // The new summary is stored before the answer is given, so the page finds it when it reads the
  // meeting afterwards. The check of the options makes sure that a new summary is demanded even
  // though there is one.
  core.answers['meetings:ensureFinalize'] = (id, options) => {
    expect(options).toEqual({ force: true })
    stored.set(id, meetingRecord({ id, summary: 'New words' }))
    return { source: 'deepseek', generated: true }
  }
  await runs.regenerateSummary()
  expect(core.said).toEqual(['Regenerating the summary…', 'Summary regenerated.'])
  expect(page().meeting?.summary).toBe('New words')

  core.answers['meetings:ensureFinalize'] = () => failed('auth')
  await runs.regenerateSummary()
  expect(core.said.at(-1)).toBe("Couldn't regenerate — sign in to Ombrel first.")
  // Now the request itself fails, whereas before it was answered with a reason. The user gets a
  // general text, and the summary on the page stays.
  delete core.answers['meetings:ensureFinalize']
  await runs.regenerateSummary()
  expect(core.said.at(-1)).toBe("Couldn't regenerate the summary — try again.")
  expect(page().meeting?.summary).toBe('New words')
})

test('does not replace a better summary when nothing was typed in the editor', async () => {
  await open()
  edits.editSummary()
  // A better summary arrives while the editor is open with "Old words". Saving the untouched
  // editor would put the old text back, so no request may be sent.
  stored.set(ID, meetingRecord({ id: ID, summary: 'Polished words' }))
  core.push('meetings:summaryUpdated', { id: ID })
  await vi.waitFor(() => expect(page().meeting?.summary).toBe('Polished words'))

  await edits.saveSummary()
  expect(core.asked).not.toContain('meetings:setSummary')
  expect(page().meeting?.summary).toBe('Polished words')
})

test('brings back a discarded edit of the summary, also while another meeting is open', async () => {
  const leave = await open()
  edits.editSummary()
  edits.discardSummary()
  // An edit in which nothing was typed is dropped without offering to bring it back.
  expect(core.toasts).toEqual([])

  edits.editSummary()
  edits.typeSummary('My words')
  edits.discardSummary()
  expect(page().summaryEdit).toBeNull()
  core.toasts.at(-1)!.action!.run()
  expect(page().summaryEdit?.text).toBe('My words')

  edits.discardSummary()
  leave()
  await open('b')
  // The button is pressed while the second meeting is shown. The edit has to go back to the
  // meeting it belongs to, where it appears as soon as that one is opened.
  core.toasts.at(-1)!.action!.run()
  await open()
  expect(page().summaryEdit?.text).toBe('My words')
})

test('shows the old title and summary when the new ones cannot be saved, and keeps the summary in its editor', async () => {
  await open()
  edits.editSummary()
  edits.typeSummary('My words')
  // Neither call is awaited yet, so the next check sees the new texts before the core has
  // answered. Afterwards both are refused and the old ones return.
  const saving = [edits.saveTitle(' Third '), edits.saveSummary()]
  expect(page().meeting).toMatchObject({ title: 'Third', summary: 'My words' })
  expect(await Promise.all(saving)).toEqual([false, undefined])
  expect(page()).toMatchObject({
    meeting: { title: 'First', summary: 'Old words' },
    summaryEdit: { text: 'My words' },
    saveError: expect.stringMatching(/^Couldn't save the (?:new title|summary edit)/),
  })

  const kept: string[] = []
  core.answers['meetings:setSummary'] = (_, summary) => void kept.push(summary)
  core.answers['meetings:setTitle'] = (_, title) => void kept.push(title)
  // The text is still in the editor, so saving again is enough and nothing has to be typed a
  // second time.
  await edits.saveSummary()
  expect(await edits.saveTitle('Third')).toBe(true)
  expect(kept).toEqual(['My words', 'Third'])
})

test('saves notes while they are being written', async () => {
  await open()
  vi.useFakeTimers()
  edits.editNotes()
  edits.typeNotes('Half a sentence')
  // 600 ms without typing are enough for the notes to be saved, with the editor still open.
  await vi.advanceTimersByTimeAsync(600)
  expect(notes.get(ID)).toBe('Half a sentence')
  expect(page().isEditingNotes).toBe(true)
})

test('opens the editors of a new window with what the last window could not save', async () => {
  await open()
  // Both saves are under way when the window ends, so the core never confirms them and the texts
  // count as unsaved.
  core.answers['recording:saveNotes'] = neverAnswered
  core.answers['meetings:setSummary'] = neverAnswered
  edits.typeNotes('Written before\n\nHalf a sentence')
  void edits.saveNotes()
  edits.editSummary()
  edits.typeSummary('My wor')
  void edits.saveSummary()

  // Meanwhile the stored notes have changed, too. The new window has to merge both: the first line
  // comes from the core, the last from what was typed.
  notes.set(ID, 'Written long before')
  await loadWindow()
  core.answers['recording:saveNotes'] = saveNotes
  core.answers['meetings:setSummary'] = () => {}
  await open()
  expect(page()).toMatchObject({ isEditingNotes: true, summaryEdit: { text: 'My wor' } })
  await vi.waitFor(() => expect(page().notes).toMatch(/^Written long before\n.*Half a sentence$/s))
  await edits.saveNotes()
  await edits.saveSummary()

  // A third window shows that saving has also cleared what was kept for later. Otherwise the
  // editors would open again.
  await loadWindow()
  await open()
  expect(page()).toMatchObject({ isEditingNotes: false, summaryEdit: null })
})

test('keeps lines of the notes that were being saved when the window ended', async () => {
  await open()
  core.answers['recording:saveNotes'] = neverAnswered
  edits.typeNotes('Written before\nFirst line')
  void edits.saveNotes()
  // The second line is typed while the first is still being saved, and the core has neither. Both
  // have to come back, and each just once.
  edits.typeNotes('Written before\nFirst line\nSecond line')

  await loadWindow()
  await open()
  // The summary is requested after the meeting was read, which makes this the last step of loading
  // the page.
  await vi.waitFor(() => expect(core.asked.at(-1)).toBe('meetings:ensureFinalize'))
  expect(page().notes).toBe('Written before\nFirst line\nSecond line')
})

test('never overwrites newer notes with the unsaved ones of an earlier window', async () => {
  core.answers['recording:saveNotes'] = neverAnswered
  const leave = await open('b')
  edits.typeNotes('Left behind')
  leave()
  await loadWindow()
  core.answers['recording:saveNotes'] = saveNotes
  notes.set('b', 'Come since')

  vi.useFakeTimers()
  const leaveFirst = openPage(ID)
  // Typing and leaving at once may leave a delayed save behind, which must not fire for the
  // meeting that is opened next.
  edits.typeNotes('Quick')
  leaveFirst()
  // The stored notes of the second meeting never arrive, so "Left behind" can't be merged with
  // them. Until they do, it must not be sent, as it would replace "Come since".
  core.answers['recording:readNotes'] = () => new Promise(() => {})
  openPage('b')
  await vi.advanceTimersByTimeAsync(1000)
  expect(notes.get('b')).toBe('Come since')
})

test('saves a refused summary later, even if its editor was opened again before the refusal', async () => {
  await open()
  edits.editSummary()
  edits.typeSummary('My words')
  const saving = edits.saveSummary()
  // The editor is opened again while the save is still under way. After the refusal its text has
  // to count as changed, or the next save would send nothing, as with an untouched editor.
  edits.editSummary()
  await saving
  const kept: string[] = []
  core.answers['meetings:setSummary'] = (_, summary) => void kept.push(summary)
  await edits.saveSummary()
  expect(kept).toEqual(['My words'])
})

test('saves notes into their own meeting when another meeting is opened', async () => {
  const leave = await open()
  edits.editNotes()
  edits.typeNotes('Half a sentence')
  // Leaving is what saves here, as nothing else asks for it. The text has to go to the meeting
  // that is being left, not to the one opened next.
  leave()
  await open('b')
  expect(notes.get(ID)).toBe('Half a sentence')
  expect(notes.has('b')).toBe(false)
})

test('keeps notes that could not be saved until the user returns to their meeting', async () => {
  const leave = await open()
  const save = core.answers['recording:saveNotes']!
  // Without an answer the save on leaving is refused. The user is told so even though another
  // meeting is open by then.
  delete core.answers['recording:saveNotes']
  edits.editNotes()
  edits.typeNotes('Half a sentence')
  leave()
  await open('b')
  expect(core.said).toEqual(["Couldn't save your notes. They're kept in the editor — try again."])

  core.answers['recording:saveNotes'] = save
  await open()
  // The stored notes are still the old ones, but the unsaved text wins and its editor is open, so
  // that it can be saved again.
  expect(page()).toMatchObject({ notes: 'Half a sentence', isEditingNotes: true })
  await edits.saveNotes()
  expect(notes.get(ID)).toBe('Half a sentence')
})

test('keeps what was typed when the stored notes arrive late', async () => {
  await open()
  const late = Promise.withResolvers<string>()
  core.answers['recording:readNotes'] = () => late.promise
  // The reading starts before the typing and ends after it. Its answer is older than the text on
  // the page and must not replace it.
  const reading = edits.loadNotes(ID)
  edits.typeNotes('Written before, and more')
  late.resolve('Written before')
  await reading
  expect(page().notes).toBe('Written before, and more')
})

test('merges the notes of the page with those of the live window', async () => {
  await open()
  const changed = (text: string, id = ID) => core.push('recording:notesChanged', { id, text })
  // Notes of another meeting are ignored, even though the message reaches this page.
  changed('Other', 'b')
  expect(page().notes).toBe('Written before')
  changed('Written before\nin the live window')
  expect(page().notes).toBe('Written before\nin the live window')

  edits.editNotes()
  // The page changes the first line while the live window adds a third. Both started from the same
  // two lines, so the merge can keep both changes, and saving sends the merged text.
  edits.typeNotes('Written long before\nin the live window')
  changed('Written before\nin the live window\nand there again')
  await edits.saveNotes()
  expect(notes.get(ID)).toBe('Written long before\nin the live window\nand there again')
})
