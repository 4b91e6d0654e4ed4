// The language in which the running meeting is transcribed: that of the recording, until the user chooses another one.

import { create } from 'zustand'
import { textIn } from '../../src/shared/interface-language.ts'
import { LANGS, languageName } from '../../src/shared/languages.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { isCurrent, useLive } from './recording.ts'

const ERROR_MS = 4000

interface SpokenLanguage {
  sessionId?: string
  language: string
  /**
   * True once the session's language or the user's choice was taken. Later updates of the same
   * session then leave `language` alone.
   */
  isSettled: boolean
}

export const useSpokenLanguage = create<SpokenLanguage>(() => ({
  language: LANGS[0]!,
  isSettled: false,
}))

function takeLanguage(): void {
  const session = useLive.getState().live?.state.session
  // Another session, or none, opens the choice again. `language` keeps its last value until a
  // known code arrives.
  if (session?.id !== useSpokenLanguage.getState().sessionId)
    useSpokenLanguage.setState({ sessionId: session?.id, isSettled: false })
  const language = LANGS.find((code) => code === session?.language)
  if (language && !useSpokenLanguage.getState().isSettled)
    useSpokenLanguage.setState({ language, isSettled: true })
}
// Needed besides the subscription, which reports only later changes and would miss a session that
// is already there.
takeLanguage()
useLive.subscribe(takeLanguage)

export async function changeLanguage(language: string): Promise<void> {
  const { language: before, sessionId } = useSpokenLanguage.getState()
  if (!sessionId) return
  // Set before the core answers, so the choice shows at once. The catch block puts `before` back.
  useSpokenLanguage.setState({ language, isSettled: true })
  try {
    await ombrel.recording.setLanguage(sessionId, language)
  } catch {
    // The old language must not overwrite that of another session.
    if (!isCurrent(sessionId)) return
    const [wanted, still] = [language, before].map((code) => languageName(code, languageNow()))
    const liveError = textIn(languageNow(), {
      en: `Couldn't switch to ${wanted} — still transcribing ${still}.`,
      zh: `没能换成${wanted}——还在按${still}转写。`,
    })
    useSpokenLanguage.setState({ language: before })
    useLive.setState({ liveError })
    // Clears only the message set here. A different error that came later stays.
    setTimeout(() => {
      if (useLive.getState().liveError === liveError) useLive.setState({ liveError: null })
    }, ERROR_MS)
  }
}
