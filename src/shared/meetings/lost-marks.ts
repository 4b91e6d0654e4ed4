// Models leave out marks when they reword, translate or repeat points that only the user's own notes say. This file finds such points by
// their words.

import { particularsLeftOut } from '../words/particulars.ts'
import { shareTerms, terms } from '../words/terms.ts'
import { hasAnchor, pointsOf, privateMark, stripAnchors } from './summary-anchors.ts'
import { withoutRevisions } from './summary-revisions.ts'

const SHARED_WITH_NOTE = 0.6
const SHARED_WITH_SPEECH = 0.5
const SENTENCE_END = /[.!?。！？\n]/

/**
 * Returns a function that tells whether an item comes only from the user's notes. Most items have an anchor that says where they
 * come from. The others are compared with the notes and with what was said in the meeting.
 */
export function ownItems(notes: string, segments: { text: string }[]): (item: string) => boolean {
  const current = withoutRevisions(notes)
  const noted = current.split('\n').map(termSet)
  let said: Set<string>[] | undefined
  const isSpokenOf = (name: string) => segments.some(({ text }) => text.toLowerCase().includes(name))
  return (item) => {
    if (privateMark(item)) return true
    if (hasAnchor(item)) return false
    // Nobody has spoken of somebody whom only the notes name. A recap never has anchors, though, and spells names as the notes do.
    const isRecap = item.split(SENTENCE_END).filter((sentence) => sentence.trim()).length > 2
    if (!isRecap && namesIn(item, current).some((name) => !isSpokenOf(name))) return true
    const words = termSet(item)
    if (!noted.some((note) => shareTerms(words, note, SHARED_WITH_NOTE))) return false
    said ??= segments.flatMap(({ text }) => text.split(SENTENCE_END)).map(termSet)
    return !said.some((sentence) => shareTerms(words, sentence, SHARED_WITH_SPEECH))
  }
}

/** Adds a mark to those points of a text for which `isOwn` returns true, unless they have one. */
export function withMark(mark: string, text: string, isOwn: (point: string) => boolean): string {
  return changeOpenPoints(text, (point) => (isOwn(point) ? `${point.trimEnd()} ${mark}` : point))
}

/** Returns the copy of a marked text, which may have been reworded, with the marks that it has lost. */
export function withMarksOf(marked: string, copy: string): string {
  // Of two equal points, the one with an anchor says more.
  const points = pointsOf(marked).toSorted((one, other) => Number(hasAnchor(one)) - Number(hasAnchor(other)))
  const known = new Map(points.map((point) => [plain(point), point.trim()]))
  const own = points.filter(privateMark).map((point) => ({ mark: privateMark(point), words: termSet(point) }))
  const translated = marksOfTranslation(marked, copy)
  return changeOpenPoints(copy, (point, at) => {
    const same = known.get(plain(point))
    if (same) return hasAnchor(same) ? point.replace(point.trim(), () => same) : point
    const told = termSet(point)
    const repeated = own.find(({ words }) => areAlike(words, told))?.mark
    const lost = (!hasAnchor(point) && translated[at]) || repeated
    return lost ? `${point.trimEnd()} ${lost}` : point
  })
}

/** Leaves out headings, and points with a mark that keeps them from other people. */
function changeOpenPoints(text: string, change: (point: string, at: number) => string): string {
  const isOpen = (point: string) => /^[^#]/.test(plain(point)) && !privateMark(point)
  return pointsOf(text)
    .map((point, at) => (isOpen(point) ? change(point, at) : point))
    .join('\n')
}

/** With fewer points, a text that says something new may have as many by chance. */
const LEAST_TRANSLATED = 3

/**
 * Returns the marks that the points of a copy have in the original, if it seems to be a translation: it then has as many points, and none
 * in the same words.
 */
function marksOfTranslation(original: string, copy: string): (string | undefined)[] {
  const [before, after] = [original, copy].map((text) => pointsOf(text).filter((point) => point.trim()))
  const known = new Set(before!.map(plain))
  const isAlike = before!.length === after!.length && before!.length >= LEAST_TRANSLATED
  if (!isAlike || after!.some((point) => known.has(plain(point)))) return []
  return pointsOf(copy).map((point) => (plain(point) ? privateMark(before!.shift()!) : undefined))
}

/** Whether a text says, perhaps in other words, one of the points of another text that are not for other people. */
export function tellsOwnNotes(marked: string, text: string): boolean {
  const noted = pointsOf(marked).filter(privateMark).map(termSet)
  const told = text.split(SENTENCE_END).map(termSet)
  return noted.some((own) => told.some((sentence) => shareTerms(own, sentence, SHARED_WITH_NOTE)))
}

/** The names in a text that another one has, too. */
function namesIn(text: string, other: string): string[] {
  const others = particularsLeftOut(text, other)
  return particularsLeftOut(text, '').filter((name) => /^\p{L}/u.test(name) && !others.includes(name))
}

const plain = (point: string) => stripAnchors(point).trim()

export const termSet = (text: string) => new Set(terms(stripAnchors(text)))

/** Whether two texts say the same, perhaps in other words, or one of them a part of what the other says. */
export function areAlike(one: Set<string>, other: Set<string>): boolean {
  return shareTerms(one, other, SHARED_WITH_NOTE) || shareTerms(other, one, SHARED_WITH_NOTE)
}
