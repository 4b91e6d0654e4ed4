// Starts the recording that was set up. The dialog closes as soon as another window shows the start. The chosen pages and documents
// are added to the meeting afterwards.

import type { RecordingStartOptions, RecordingUpdate } from '../../../src/shared/contract/recording.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { cleanExtras } from '../../../src/shared/languages.ts'
import { UNTITLED_MEETING } from '../../../src/shared/meetings/meeting-titles.ts'
import { isStartCancelled } from '../../../src/shared/meetings/start-cancelled.ts'
import { serviceProblem } from '../../../src/shared/service-state.ts'
import { startProblem } from '../../app/recording/starting.ts'
import { useApp } from '../../app/store.ts'
import { together } from '../../app/subscriptions.ts'
import { showFailure } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { clearSetup, type Setup, useSetup } from './setup.ts'

/**
 * The dialog can close before `start` resolves: two listeners watch for a sign that the recording
 * is under way, and whichever fires first closes it. Once `start` returns the session id, the
 * setup is cleared and the chosen pages and documents are sent for that id.
 */
export async function startMeeting(): Promise<void> {
  const setup = useSetup.getState()
  // Nothing is awaited between this check and setting `isStarting`, so a second press during a
  // pending start returns here.
  if (setup.isStarting || serviceProblem(useApp.getState().localService)) return
  useSetup.setState({ isStarting: true, error: null })
  // Subscribes before calling `start`, because these events can arrive while that call is still
  // pending.
  const stopListening = together(
    ombrel.consent.onPayload(({ mode }) => mode === 'pending' && setOpen(false)),
    ombrel.recording.onUpdate((update) => hasBegun(update) && setOpen(false)),
  )
  try {
    const { sessionId } = await ombrel.recording.start(startOptions(setup))
    setOpen(false)
    // Reached only after a successful start, so a failed one keeps the user's choices. The two
    // calls below read `setup`, taken before the start, not the store.
    clearSetup()
    limitKnowledge(sessionId, setup)
    void attachDocuments(sessionId, setup)
  } catch (error) {
    useSetup.setState({ isStarting: false, error: await startProblem(error) })
    // A listener may have closed the dialog already, so a cancelled start opens it again.
    if (isStartCancelled(error)) setOpen(true)
  } finally {
    stopListening()
  }
}

const setOpen = (isOpen: boolean) => useApp.getState().setSetupOpen(isOpen)

/**
 * A start that carries an error doesn't count, so the dialog stays open for it.
 */
const hasBegun = ({ state }: RecordingUpdate) => state.recording || (state.starting && !state.starting.error)

function startOptions({ title, languages, meetingType }: Setup): RecordingStartOptions {
  const { main, summary } = languages
  const alsoSpoken = cleanExtras(languages.extras, main)
  // Optional keys are left out rather than sent empty: a title of only spaces becomes
  // `UNTITLED_MEETING`, and the type "general" isn't sent at all.
  return {
    title: title.trim() || UNTITLED_MEETING,
    language: main,
    ...(alsoSpoken.length > 0 && { alsoSpoken }),
    ...(summary && { summaryLanguage: summary }),
    source: 'setup',
    ...(meetingType !== 'general' && { meetingType }),
  }
}

function limitKnowledge(sessionId: string, { wiki, pages }: Setup): void {
  if (!wiki && pages.length === 0) return
  const scope = {
    ...(wiki && { wiki }),
    ...(pages.length > 0 && { pages: pages.map(({ wiki, relPath }) => ({ wiki, relPath })) }),
  }
  ombrel.meetings.setKnowledgeScope(sessionId, scope).catch(() => {})
}

const NOT_ADDED = {
  en: "Couldn't add the documents to this meeting.",
  zh: '没能把文档加到这场会议。',
}

/** Adds the documents. The meeting can do without them, so if this fails, the recording goes on. */
async function attachDocuments(sessionId: string, { documents }: Setup): Promise<void> {
  if (documents.length === 0) return
  // The failure is handled here because `startMeeting` doesn't wait for this promise.
  await ombrel.recording.attachDocs(sessionId, documents).catch((error) => {
    showFailure(error, textIn(languageNow(), NOT_ADDED))
  })
}
