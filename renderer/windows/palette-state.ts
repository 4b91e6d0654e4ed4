// The state of the command palette: what the user has typed, and the pages that were found for it.

import { create } from 'zustand'
import type { PaletteAction, PaletteResult } from '../../src/shared/contract/palette.ts'
import { isSearchable } from '../../src/shared/words/searchable.ts'
import { newestOnly } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'

const TYPING_MS = 150

interface Palette {
  typed: string
  hits: PaletteResult[]
  /** How often the palette was opened. Each time, it starts empty. */
  openings: number
}

export const usePalette = create<Palette>()(() => ({ typed: '', hits: [], openings: 0 }))

const begin = newestOnly()
let waiting: ReturnType<typeof setTimeout> | undefined
/** The text whose results have not come yet; null if the results on the screen fit the typed text. */
let sought: string | null = null
/** The user has moved the highlight with the arrow keys. */
let hasChosen = false
/** Enter was pressed during the search, so the first result has to be opened when it comes. */
let opensFirst = false
/** The user has chosen an action, and the core is about to hide the palette. */
let isAnswered = false

/** Returns the text to search for; empty if the typed text is too short. The palette then shows its actions instead. */
export function queryOf(typed: string): string {
  const query = typed.trim()
  return isSearchable(query) ? query : ''
}

/** Starts a search when the user pauses. The results of the last one stay until the new ones come. */
export function typeText(typed: string): void {
  dropSearch()
  const query = queryOf(typed)
  usePalette.setState(query ? { typed } : { typed, hits: [] })
  if (!query) return
  sought = query
  waiting = setTimeout(search, TYPING_MS, query)
}

/**
 * Handles Enter during a search, which should open the first result of that search and not a row that is still there from the
 * last one. Returns true if the key must do nothing else.
 */
export function pressKey(key: string): boolean {
  if (key === 'ArrowDown' || key === 'ArrowUp') hasChosen = true
  if (key !== 'Enter' || sought === null || hasChosen) return false
  if (waiting) void search(sought)
  opensFirst = true
  return true
}

/** Empties the palette each time it opens. Returns a function that stops this. */
export function followOpenings(): () => void {
  return ombrel.palette.onShow(() => {
    dropSearch()
    isAnswered = false
    usePalette.setState(({ openings }) => ({ typed: '', hits: [], openings: openings + 1 }))
  })
}

/**
 * Runs an action, but only one until the palette opens again. A busy core may hide it late, and a second click would save twice.
 */
export function runAction(action: PaletteAction): void {
  if (isAnswered) return
  isAnswered = true
  // The core hides the palette first, and then reports the result by itself.
  ombrel.palette.action(action).catch(() => {
    isAnswered = false
  })
}

export function hidePalette(): void {
  ombrel.palette.hide().catch(() => {})
}

/** Cancels a search that has not started yet, and ignores the answer of one that has. */
function dropSearch(): void {
  begin()
  clearTimeout(waiting)
  sought = null
  hasChosen = false
  opensFirst = false
}

async function search(query: string): Promise<void> {
  clearTimeout(waiting)
  waiting = undefined
  const isNewest = begin()
  const hits = await ombrel.palette.search(query).catch(() => null)
  if (!isNewest()) return
  sought = null
  if (hits) usePalette.setState({ hits })
  if (!opensFirst) return
  const [first] = hits ?? []
  runAction(first ? openPage(first) : { kind: 'ask', query })
}

export const openPage = ({ wiki, relPath }: PaletteResult): PaletteAction => ({ kind: 'open', wiki, relPath })
