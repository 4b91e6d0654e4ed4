// Keeps what the user fills in before a recording, and suggests settings that were usual before.

import { create } from 'zustand'
import type { MeetingDefaults } from '../../../src/shared/contract/habits.ts'
import type { MeetingType } from '../../../src/shared/contract/recording.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { pickDocuments } from '../../app/chosen-documents.ts'
import { askLater } from '../../app/late-answers.ts'
import { recallText, rememberText } from '../../app/remembered.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { type Languages, withExtras, withMain, withSuggestedMain } from './languages.ts'

// The languages that were chosen for one meeting are suggestions for the next.
const EXTRAS_KEY = 'ombrel.setup.alsoSpoken'
const SUMMARY_KEY = 'ombrel.setup.summaryLanguage'

const keptExtras = () => (recallText(EXTRAS_KEY) ?? '').split(',').filter(Boolean)
const keptSummary = () => recallText(SUMMARY_KEY) ?? ''

const keepExtras = (codes: string[]) => rememberText(EXTRAS_KEY, codes.join(','))
const keepSummary = (choice: string) => rememberText(SUMMARY_KEY, choice)

const HABIT_WAIT_MS = 350

export interface PickedPage {
  wiki: string
  relPath: string
  title: string
}

export interface Setup {
  title: string
  meetingType: MeetingType
  languages: Languages
  /** Whether the user has chosen the type. Suggestions don't change it any more then. */
  isTypePicked: boolean
  /** Whether the user has chosen the main language. Suggestions don't change it any more then. */
  isMainPicked: boolean
  defaultLanguage: unknown
  /** The usual settings of earlier meetings with this title. */
  habit: MeetingDefaults | null
  /** Paths on this machine. */
  documents: string[]
  wikis: string[]
  /** The wiki from which questions are answered; empty for all wikis. */
  wiki: string
  pages: PickedPage[]
  isStarting: boolean
  error: string | null
}

const blank = (): Setup => ({
  title: '',
  meetingType: 'general',
  languages: { main: languageNow(), extras: keptExtras(), summary: keptSummary() },
  isTypePicked: false,
  isMainPicked: false,
  defaultLanguage: languageNow(),
  habit: null,
  documents: [],
  wikis: [],
  wiki: '',
  pages: [],
  isStarting: false,
  error: null,
})

export const useSetup = create<Setup>(blank)

const change = useSetup.setState

/** Prepares the dialog when it opens. What was filled in before is still there, unless that meeting has started. */
export function openSetup(): void {
  change({ error: null })
  ombrel.settings
    .get()
    .then(({ defaultLanguage }) => suggest({ defaultLanguage: defaultLanguage ?? languageNow() }), ignored)
  ombrel.wiki.listWikis().then((wikis) => change({ wikis }), ignored)
}

export function clearSetup(): void {
  change(blank())
}

/** Handles failures to read suggestions, without which the dialog works too. */
const ignored = () => {}

/** Fills in the type and the main language, unless the user has chosen them. */
function suggest(known: Partial<Pick<Setup, 'defaultLanguage' | 'habit'>>): void {
  change(known)
  const { habit, defaultLanguage, languages, isTypePicked, isMainPicked } = useSetup.getState()
  if (!isTypePicked) change({ meetingType: habit?.type ?? 'general' })
  if (isMainPicked) return
  const main = habit?.language ?? defaultLanguage
  // An earlier suggestion may have removed an additional language by making it the main one, so they are read again.
  change({ languages: withSuggestedMain({ ...languages, extras: keptExtras() }, main) })
}

/**
 * Suggests the settings that earlier meetings with this title had, after a pause in typing. Returns the function that cancels this.
 */
export function followHabits(title: string): () => void {
  const series = title.trim()
  const ask = async () =>
    series.length >= 2 ? ombrel.habits.meetingDefaults(series).catch(() => null) : null
  return askLater(HABIT_WAIT_MS, ask, (habit) => suggest({ habit }))
}

export const pickType = (meetingType: MeetingType) => change({ meetingType, isTypePicked: true })

export function chooseLang(code: string): void {
  change({ isMainPicked: true })
  setLanguages(withMain(useSetup.getState().languages, code))
  ombrel.settings.setDefaultLanguage(code).catch(ignored)
}

export function setExtras(codes: string[]): void {
  setLanguages(withExtras(useSetup.getState().languages, codes))
}

function setLanguages(languages: Languages): void {
  change({ languages })
  keepExtras(languages.extras)
  keepSummary(languages.summary)
}

export function chooseSummary(summary: string): void {
  change(({ languages }) => ({ languages: { ...languages, summary } }))
  keepSummary(summary)
}

export function addPickedPage({ wiki, relPath, title }: PickedPage): void {
  change(({ pages }) => {
    const isThere = pages.some((page) => samePage(page, { wiki, relPath }))
    return isThere ? {} : { pages: [...pages, { wiki, relPath, title }] }
  })
}

export function removePickedPage(page: PickedPage): void {
  change(({ pages }) => ({ pages: pages.filter((other) => other !== page) }))
}

export async function pickDocs(): Promise<void> {
  const picked = await pickDocuments(
    textIn(languageNow(), { en: 'Add meeting documents', zh: '添加会议文档' }),
  )
  change(({ documents }) => ({ documents: [...new Set([...documents, ...picked])] }))
}

export function removeDocument(path: string): void {
  change(({ documents }) => ({ documents: documents.filter((other) => other !== path) }))
}
