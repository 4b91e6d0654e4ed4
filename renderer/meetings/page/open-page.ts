import { isLive, SETTLE_MS } from '../../../src/shared/meetings/meeting-status.ts'
import { notesAtCore } from '../../app/recording/notes-at-core.ts'
import { useApp } from '../../app/store.ts'
import { together } from '../../app/subscriptions.ts'
import { ombrel } from '../../ombrel.ts'
import { useMeetings } from '../known-meetings.ts'
import { meetingCache } from '../meeting-cache.ts'
import { refreshPicks } from './actions/picks.ts'
import { loadNotes, saveNotes, takeChangedNotes } from './editing/notes-edit.ts'
import { unsavedEditors } from './editing/reopen-editors.ts'
import { BLANK_PAGE, changePage, readHead, readMeeting, shows, usePage } from './page-state.ts'
import { ensureSummary } from './summary/request-summary.ts'

/** Shows a meeting on the page and keeps it up to date. Returns the function to call when the page is left. */
export function openPage(id: string): () => void {
  usePage.setState({
    ...BLANK_PAGE,
    id,
    meeting: meetingCache.get(id) ?? null,
    notes: notesAtCore(id)?.sent ?? null,
    ...unsavedEditors(id),
  })
  useMeetings.setState({ returnTo: id })
  void load(id)
  const stopListening = together(
    ombrel.meetings.onSummaryUpdated((updated) => updated.id === id && void readMeeting(id)),
    ombrel.todos.onChanged(() => void refreshPicks()),
    ombrel.recording.onNotesChanged(takeChangedNotes),
    followEnd(id),
  )
  return () => {
    stopListening()
    // Notes are usually saved when their editor loses the focus, which doesn't happen when the page is left.
    void saveNotes()
    usePage.setState({ ...BLANK_PAGE, id: null })
  }
}

/** Reads the meeting again when its recording ends while the page is open, and then requests the summary. */
function followEnd(id: string): () => void {
  let waiting: ReturnType<typeof setTimeout>
  const stopListening = ombrel.recording.onUpdate(({ state }) => {
    const { meeting } = usePage.getState()
    if (!meeting || !isLive(meeting) || state.session?.id === id) return
    clearTimeout(waiting)
    waiting = setTimeout(load, SETTLE_MS, id)
  })
  return () => {
    clearTimeout(waiting)
    stopListening()
  }
}

async function load(id: string) {
  // The page can be read before a long transcript has arrived.
  const meeting = usePage.getState().meeting ?? (await readHead(id))
  if (!meeting || !shows(id)) return
  ombrel.meetings.userName(id).then(
    (userName) => changePage(id, { userName }),
    () => {},
  )
  void loadNotes(id)
  void refreshPicks()
  if ((await readMeeting(id)) && shows(id)) await ensureSummary(id)
}

/** Searches the transcript for the words with which the user has found the meeting. */
export function takeSearchHint(): void {
  const { meetingSearchHint } = useApp.getState()
  if (!meetingSearchHint) return
  useApp.setState({ meetingSearchHint: null })
  usePage.setState({ isTranscriptOpen: true, transcriptFind: meetingSearchHint })
}
