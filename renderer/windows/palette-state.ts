// What is looked for in the palette, and what was found.

import { create } from 'zustand'
import type { PaletteAction, PaletteResult } from '../../src/shared/contract/knowledge.ts'
import { newestOnly } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'

const TYPING_MS = 150
/** With less in the field, the palette offers what it can do. */
const SHORTEST_QUERY = 2

interface Palette {
  typed: string
  hits: PaletteResult[]
  /** How often the palette was opened: each time it starts afresh. */
  openings: number
}

export const usePalette = create<Palette>()(() => ({ typed: '', hits: [], openings: 0 }))

const begin = newestOnly()
let waiting: ReturnType<typeof setTimeout> | undefined
/** What is being looked for; null once the rows are those of what was typed. */
let sought: string | null = null
/** The arrow keys have chosen a row of those that stand there. */
let hasChosen = false
/** Enter was pressed before there was anything to open. */
let opensFirst = false
/** Something was chosen, and the core is about to hide the palette. */
let isAnswered = false

/** What is being looked for; empty while nothing is. */
export function queryOf(typed: string): string {
  const query = typed.trim()
  return query.length < SHORTEST_QUERY ? '' : query
}

/** The hits of the search before stay until the new ones come. */
export function type(typed: string): void {
  dropSearch()
  const query = queryOf(typed)
  usePalette.setState(query ? { typed } : { typed, hits: [] })
  if (!query) return
  sought = query
  waiting = setTimeout(search, TYPING_MS, query)
}

/**
 * Whether a key was meant for what is still being looked for: Enter right after the last letter takes the first row that is found,
 * not the one that stood there before.
 */
export function press(key: string): boolean {
  if (key === 'ArrowDown' || key === 'ArrowUp') hasChosen = true
  if (key !== 'Enter' || sought === null || hasChosen) return false
  if (waiting) void search(sought)
  opensFirst = true
  return true
}

/** Answers the function that ends it. */
export function followOpenings(): () => void {
  return ombrel.palette.onShow(() => {
    dropSearch()
    isAnswered = false
    usePalette.setState(({ openings }) => ({ typed: '', hits: [], openings: openings + 1 }))
  })
}

/** Each opening has one answer: a busy core leaves the palette there for a second click, which would save twice. */
export function act(action: PaletteAction): void {
  if (isAnswered) return
  isAnswered = true
  // The core hides the palette before it does anything, and tells by itself what became of it.
  ombrel.palette.action(action).catch(() => {
    isAnswered = false
  })
}

export function hide(): void {
  ombrel.palette.hide().catch(() => {})
}

/** Takes back the search that waits, and the answer of one that is under way. */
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
  act(first ? openPage(first) : { kind: 'ask', query })
}

export const openPage = ({ wiki, relPath }: PaletteResult): PaletteAction => ({ kind: 'open', wiki, relPath })
