// The state and the actions of the popover. The state is kept while it is hidden.

import { create } from 'zustand'
import { LANGS } from '../../src/shared/languages.ts'
import { UNTITLED_MEETING } from '../../src/shared/meetings/meeting-titles.ts'
import { isStartCancelled } from '../../src/shared/meetings/start-cancelled.ts'
import { serviceProblem } from '../../src/shared/service-state.ts'
import { ipcReason } from '../app/error-text.ts'
import { inOrder, newestOnly } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'

interface Popover {
  /** What the local service said last; null until it has answered. */
  signedIn: boolean | null
  /** Why recording is impossible at the moment. */
  problem: string | null
  view: 'home' | 'languagePick'
  meetingLanguagePromptSkipped: boolean
  /** The code of the default meeting language. */
  language: string
  /** The code of the language that is chosen for the next meeting. */
  pickedLanguage: string
  dontAskAgain: boolean
  /** Whether dictation is switched on. */
  canDictate: boolean
  starting: boolean
  startError: string | null
}

export const usePopover = create<Popover>(() => ({
  signedIn: null,
  problem: null,
  view: 'home',
  meetingLanguagePromptSkipped: false,
  language: languageNow(),
  pickedLanguage: languageNow(),
  dontAskAgain: false,
  canDictate: true,
  starting: false,
  startError: null,
}))

const { getState: now, setState: set } = usePopover

const beginCheck = inOrder()

/** Asks whether the user is signed in. While the local service is down, the last answer stays. */
export async function checkSignIn(): Promise<void> {
  const isInOrder = beginCheck()
  try {
    const problem = serviceProblem(await ombrel.daemon.status())?.[languageNow()] ?? null
    if (!isInOrder()) return
    // Whatever kept a recording from starting while the local service was away no longer does.
    set(problem ? { problem } : { problem, startError: null })
    if (problem) return
    const { signedIn } = await ombrel.daemon.identity()
    if (isInOrder()) set({ signedIn })
  } catch {
    // Without an answer everything stays as it was.
  }
}

const beginReading = newestOnly()

export async function readLanguageSettings(): Promise<void> {
  const isNewest = beginReading()
  const settings = await ombrel.settings.get().catch(() => null)
  if (!settings || !isNewest()) return
  set({
    language: LANGS.find((code) => code === settings.defaultLanguage) ?? languageNow(),
    meetingLanguagePromptSkipped: settings.meetingLanguagePromptSkipped === true,
  })
}

export async function readDictationSettings(): Promise<void> {
  const settings = await ombrel.settings.getDictation().catch(() => null)
  if (settings) set({ canDictate: settings.enabled })
}

export function setLanguage(language: string): void {
  beginReading()
  set({ language })
  ombrel.settings.setDefaultLanguage(language).catch(() => {})
}

/** Starts a recording, after a question about its language unless the user has switched that off. */
export function startMeeting(): void {
  if (now().meetingLanguagePromptSkipped) startNow()
  else showView('languagePick')
}

/** Starts a recording in the default language. */
export function startNow(): void {
  void startWithLanguage(now().language, false)
}

export function startPicked(): void {
  void startWithLanguage(now().pickedLanguage, now().dontAskAgain)
}

export function closePicker(): void {
  showView('home')
}

function showView(view: Popover['view']): void {
  if (now().starting) return
  set({ view, pickedLanguage: now().language, dontAskAgain: false, startError: null })
}

async function startWithLanguage(language: string, save: boolean): Promise<void> {
  if (now().starting) return
  set({ starting: true, startError: null })
  try {
    await ombrel.recording.start({ title: UNTITLED_MEETING, language, source: 'popover' })
    if (save) await keepLanguage(language)
    set({ view: 'home', dontAskAgain: false })
    hidePopover()
  } catch (error) {
    if (isStartCancelled(error)) set({ view: 'home' })
    else await tellWhy(error)
  } finally {
    set({ starting: false })
  }
}

/** Shows why the start has failed, until the local service is back if that was the reason. */
async function tellWhy(error: unknown): Promise<void> {
  await checkSignIn()
  set({ startError: ipcReason(error) })
}

/** Stores the language as the default. The recording is already running, so a failure only means that the user is asked again. */
async function keepLanguage(language: string): Promise<void> {
  try {
    await ombrel.settings.setDefaultLanguage(language)
    set({ language })
    await ombrel.settings.setMeetingLanguagePromptSkipped(true)
    set({ meetingLanguagePromptSkipped: true })
  } catch (error) {
    console.error('[popover] could not keep the language:', error)
  }
}

export function hidePopover(): void {
  ombrel.win.hidePopover().catch(() => {})
}
