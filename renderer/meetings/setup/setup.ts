// What the user fills in before a recording.

import { create } from 'zustand'
import type { MeetingDefaults } from '../../../src/shared/contract/meetings.ts'
import type { MeetingType } from '../../../src/shared/contract/recording.ts'
import { samePage } from '../../../src/shared/knowledge/page-place.ts'
import { pickDocuments } from '../../app/chosen-documents.ts'
import { askLater } from '../../app/late-answers.ts'
import { ombrel } from '../../ombrel.ts'
import { keepExtras, keepSummary, keptExtras, keptSummary } from './kept-choices.ts'
import { type Languages, withExtras, withMain, withSuggestedMain } from './languages.ts'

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
  /** What the user has chosen here, no habit changes. */
  isTypePicked: boolean
  isMainPicked: boolean
  defaultLanguage: unknown
  /** How the series that the title names is usually set up. */
  habit: MeetingDefaults | null
  /** Paths on this machine. */
  documents: string[]
  wikis: string[]
  /** Where questions are answered from; empty for everything that the user keeps. */
  wiki: string
  pages: PickedPage[]
  isStarting: boolean
  error: string | null
}

const blank = (): Setup => ({
  title: '',
  meetingType: 'general',
  languages: { main: 'en', extras: keptExtras(), summary: keptSummary() },
  isTypePicked: false,
  isMainPicked: false,
  defaultLanguage: 'en',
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

/** What was filled in before is still there, unless it has become a meeting. */
export function openSetup(): void {
  change({ error: null })
  ombrel.settings
    .get()
    .then(({ defaultLanguage }) => suggest({ defaultLanguage: defaultLanguage ?? 'en' }), ignored)
  ombrel.wiki.listWikis().then((wikis) => change({ wikis }), ignored)
}

/** The next meeting begins afresh. */
export function clearSetup(): void {
  change(blank())
}

// The set-up works without what could not be read.
const ignored = () => {}

/** Sets up what the user has not chosen here. */
function suggest(known: Partial<Pick<Setup, 'defaultLanguage' | 'habit'>>): void {
  change(known)
  const { habit, defaultLanguage, languages, isTypePicked, isMainPicked } = useSetup.getState()
  if (!isTypePicked) change({ meetingType: habit?.type ?? 'general' })
  if (isMainPicked) return
  const main = habit?.language ?? defaultLanguage
  // An additional language that was the main one for a moment is back with the next suggestion.
  change({ languages: withSuggestedMain({ ...languages, extras: keptExtras() }, main) })
}

/** Sets the meeting up as others of its series were, once the typing rests; answers the function that calls it off. */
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
  const picked = await pickDocuments('Add meeting documents')
  change(({ documents }) => ({ documents: [...new Set([...documents, ...picked])] }))
}

export function removeDocument(path: string): void {
  change(({ documents }) => ({ documents: documents.filter((other) => other !== path) }))
}
