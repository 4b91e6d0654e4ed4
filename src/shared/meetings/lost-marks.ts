// Models leave out marks when they reword, translate or repeat points that only the user's own notes say. This file finds such points by
// their words.

import { particularsLeftOut } from '../words/particulars.ts'
import { shareTerms, terms } from '../words/terms.ts'
import { hasAnchor, NOTED, pointsOf, privateMark, stripAnchors } from './summary-anchors.ts'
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
    if (hasAnchor(item) || !current.trim()) return false
    // Nobody has spoken of somebody whom only the notes name. A recap never has anchors, though, and spells names as the notes do.
    const isRecap = item.split(SENTENCE_END).filter((sentence) => sentence.trim()).length > 2
    if (!isRecap && namesIn(item, current).some((name) => !isSpokenOf(name))) return true
    const words = termSet(item)
    if (!noted.some((note) => shareTerms(words, note, SHARED_WITH_NOTE))) return false
    said ??= segments.flatMap(({ text }) => text.split(SENTENCE_END)).map(termSet)
    return !said.some((sentence) => shareTerms(words, sentence, SHARED_WITH_SPEECH))
  }
}

/**
 * Returns the copy of a marked text, which may have been reworded, with the marks that it has lost. New points for which `isOwn`
 * returns true get `mark`.
 */
export function withMarksOf(
  marked: string,
  copy: string,
  isOwn = (_point: string) => false,
  mark = NOTED,
): string {
  const points = pointsOf(marked)
  const known = new Map(points.filter(hasAnchor).map((point) => [stripAnchors(point).trim(), point.trim()]))
  const forAll = new Set(points.filter((point) => !privateMark(point)).map((point) => point.trim()))
  const own = points.filter(privateMark).map((point) => ({ mark: privateMark(point), words: termSet(point) }))
  const markRepeated = (text: string) => {
    // What was said without the guests is often about the same things as the rest.
    if (forAll.has(text)) return undefined
    const told = termSet(text)
    return own.find(
      ({ words }) => shareTerms(words, told, SHARED_WITH_NOTE) || shareTerms(told, words, SHARED_WITH_NOTE),
    )?.mark
  }
  const before = translatedBy(marked, copy)
  return pointsOf(copy)
    .map((point) => {
      const text = stripAnchors(point).trim()
      const original = text ? before?.shift() : undefined
      if (!text || text.startsWith('#') || privateMark(point)) return point
      const same = known.get(text)
      if (same) return point.replace(point.trim(), () => same)
      const translated = hasAnchor(point) ? undefined : privateMark(original ?? '')
      const lost = translated ?? markRepeated(text) ?? (isOwn(point) ? mark : undefined)
      return lost ? `${point.trimEnd()} ${lost}` : point
    })
    .join('\n')
}

/** With fewer points, a text that says something new may have as many by chance. */
const LEAST_TRANSLATED = 3

/** Returns the points of a text if another one seems to be its translation: that has as many, and none in the same words. */
function translatedBy(marked: string, copy: string): string[] | null {
  const [before, after] = [marked, copy].map((text) => pointsOf(text).filter((point) => point.trim()))
  const plain = (point: string) => stripAnchors(point).trim()
  const known = new Set(before!.map(plain))
  const isAlike = before!.length === after!.length && before!.length >= LEAST_TRANSLATED
  return isAlike && !after!.some((point) => known.has(plain(point))) ? before! : null
}

/** Whether a text says, perhaps in other words, one of the points of another text that are not for other people. */
export function tellsOwnNotes(marked: string, text: string): boolean {
  const noted = privateMark(marked) ? pointsOf(marked).filter(privateMark).map(termSet) : []
  if (noted.length === 0) return false
  const told = text.split(SENTENCE_END).map(termSet)
  return noted.some((own) => told.some((sentence) => shareTerms(own, sentence, SHARED_WITH_NOTE)))
}

/** The names in a text that another one has, too. */
function namesIn(text: string, other: string): string[] {
  const others = particularsLeftOut(text, other)
  return particularsLeftOut(text, '').filter((name) => /^\p{L}/u.test(name) && !others.includes(name))
}

const termSet = (text: string) => new Set(terms(stripAnchors(text)))
