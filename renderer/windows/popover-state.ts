// What the menu-bar popover knows and does. Its page lives on while the window is hidden, and so does all of this.

import { create } from 'zustand'
import { LANGS } from '../../src/shared/languages.ts'
import { MANUAL_START_TITLE } from '../../src/shared/meetings/meeting-titles.ts'
import { isStartCancelled } from '../../src/shared/meetings/start-failure.ts'
import { serviceProblem } from '../../src/shared/service-state.ts'
import { startErrorText } from '../app/error-text.ts'
import { inOrder, newestOnly } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'

interface Popover {
  /** As the local service said last; null until it did. */
  signedIn: boolean | null
  /** Why nothing can be recorded just now. */
  problem: string | null
  view: 'home' | 'languagePick'
  meetingLanguagePromptSkipped: boolean
  /** The code of the default meeting language. */
  language: string
  /** The one chosen for the next meeting. */
  pickedLanguage: string
  dontAskAgain: boolean
  starting: boolean
  startError: string | null
}

export const usePopover = create<Popover>(() => ({
  signedIn: null,
  problem: null,
  view: 'home',
  meetingLanguagePromptSkipped: false,
  language: LANGS[0]!.language,
  pickedLanguage: LANGS[0]!.language,
  dontAskAgain: false,
  starting: false,
  startError: null,
}))

const { getState: now, setState: set } = usePopover

const beginProbe = inOrder()

/** A service that is away signs nobody out. */
export async function probeAuth(): Promise<void> {
  const isInOrder = beginProbe()
  try {
    const problem = serviceProblem(await ombrel.daemon.status())
    if (!isInOrder()) return
    set({ problem })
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
  const known = LANGS.find(({ language }) => language === settings.defaultLanguage)
  if (known) set({ language: known.language })
  set({ meetingLanguagePromptSkipped: settings.meetingLanguagePromptSkipped === true })
}

export function setLanguage(language: string): void {
  beginReading()
  set({ language })
  ombrel.settings.setDefaultLanguage(language).catch(() => {})
}

/** Asks for the meeting's language first, unless the user wants no more questions. */
export function start(): void {
  if (now().meetingLanguagePromptSkipped) void startWithLanguage(now().language, false)
  else turnTo('languagePick')
}

export function startPicked(): void {
  void startWithLanguage(now().pickedLanguage, now().dontAskAgain)
}

export function closePicker(): void {
  turnTo('home')
}

function turnTo(view: Popover['view']): void {
  if (now().starting) return
  set({ view, pickedLanguage: now().language, dontAskAgain: false, startError: null })
}

async function startWithLanguage(language: string, save: boolean): Promise<void> {
  if (now().starting) return
  set({ starting: true, startError: null })
  try {
    await ombrel.recording.start({ title: MANUAL_START_TITLE, language, source: 'popover' })
    if (save) await keepLanguage(language)
    set({ view: 'home', dontAskAgain: false })
    hide()
  } catch (error) {
    if (isStartCancelled(error)) set({ view: 'home' })
    else await tellWhy(error)
  }
  set({ starting: false })
}

/** The popover tells by itself that the service is away, for as long as it is. */
async function tellWhy(error: unknown): Promise<void> {
  await probeAuth()
  if (!now().problem) set({ startError: startErrorText(error) })
}

/** The recording runs by now: when this fails, the question only comes once more. */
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

export function hide(): void {
  ombrel.win.hidePopover().catch(() => {})
}
