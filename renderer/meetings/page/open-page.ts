import { isLive, SETTLE_MS } from '../../../src/shared/meetings/meeting-status.ts'
import { notesAtCore } from '../../app/recording/notes-at-core.ts'
import { useApp } from '../../app/store.ts'
import { together } from '../../app/subscriptions.ts'
import { ombrel } from '../../ombrel.ts'
import { useMeetings } from '../list/known-meetings.ts'
import { refreshPicks } from './actions/picks.ts'
import { loadNotes, openEdits, saveNotes, takeChangedNotes } from './editing/edits.ts'
import { detailCache } from './meeting-cache.ts'
import { BLANK_PAGE, readMeeting, shows, usePage } from './page-state.ts'
import { finalizeOpened } from './summary/minutes-runs.ts'

/** Shows a meeting and keeps it up to date; answers the function that leaves it. */
export function openPage(id: string): () => void {
  usePage.setState({
    ...BLANK_PAGE,
    id,
    meeting: detailCache.get(id) ?? null,
    notes: notesAtCore(id)?.sent ?? null,
    ...openEdits(id),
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
    // An editor that vanishes with the page does not lose the focus first.
    void saveNotes()
    usePage.setState({ ...BLANK_PAGE, id: null })
  }
}

/** A meeting that ends while its page is open gets its minutes there. */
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
  const meeting = await readMeeting(id)
  if (!meeting || !shows(id)) return
  void loadNotes(id)
  void refreshPicks()
  await finalizeOpened(id)
}

/** Looks for a text in the transcript: the one with which the user found the meeting. */
export function takeSearchHint(): void {
  const { meetingSearchHint } = useApp.getState()
  if (!meetingSearchHint) return
  useApp.setState({ meetingSearchHint: null })
  usePage.setState({ isTranscriptOpen: true, transcriptFind: meetingSearchHint })
}
