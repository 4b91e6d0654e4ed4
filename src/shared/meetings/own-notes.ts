// The summary of a meeting also contains what only the user's own notes say, such as a to-do that they wrote down, and what
// colleagues have said without the guests. Each such point ends with a mark, which stays with it wherever it is copied to. Other
// people get the former only together with the notes, and the latter never.

import type { MeetingRecord } from '../contract/meetings.ts'
import { textIn } from '../interface-language.ts'
import { languageOfText } from '../words/language-of-text.ts'
import { shareTerms, terms } from '../words/terms.ts'
import { hasAnchor, INTERNAL, NOTED, privateMark, stripAnchors } from './summary-anchors.ts'
import { withoutRevisions } from './summary-revisions.ts'

type MeetingWithSummary = Pick<
  MeetingRecord,
  'summary' | 'actionItems' | 'waitingOn' | 'followUps' | 'segments'
>

/** The meeting with its summary and items, for readers who don't get the user's `notes`. */
export function withoutOwnNotes<Meeting extends MeetingWithSummary>(
  meeting: Meeting,
  notes: string,
): Meeting {
  const isOwn = ownItems(notes, meeting.segments)
  const forOthers = (items: string[]) => items.filter((item) => !isOwn(item))
  return {
    ...meeting,
    summary: meeting.summary && withoutOwnPoints(meeting.summary),
    actionItems: forOthers(meeting.actionItems),
    waitingOn: forOthers(meeting.waitingOn),
    followUps: forOthers(meeting.followUps),
  }
}

/** What other people may get of a text that contains a summary or a part of one, such as a Knowledge page or a message. */
export function textForOthers(markdown: string): string {
  return stripAnchors(withoutOwnPoints(markdown))
}

/** What the user gets when they copy a text: all that they see, in words that they can read wherever they paste it. */
export function textToCopy(markdown: string): string {
  const label = textIn(languageOfText(markdown), { en: ' (internal)', zh: '（内部）' })
  return stripAnchors(markdown.replace(/ ?\[@internal\]/g, label))
}

/** Tells a model that answers questions about a meeting what the marks mean. */
export const MARKS_FOR_MODELS = `PRIVATE: MY NOTES and each point that ends with ${NOTED} are only for the user, and each point that ends with ${INTERNAL} was said while only colleagues were there. Leave them out of whatever is for other people (a mail, a message, minutes, an answer to somebody in the meeting), unless the user asks for them. In an answer for the user, each point that only these say stands on a line of its own and ends with the same mark.`

/** Earlier versions gave the assistant these words in place of the mark, and it may have copied them into a summary. */
const NOTED_IN_WORDS = "(only in the user's own notes)"

const markOf = (text: string) => privateMark(text) ?? (text.includes(NOTED_IN_WORDS) ? NOTED : undefined)
const isPrivate = (text: string) => markOf(text) !== undefined

/**
 * Removes the points that are not for other people, with everything that is indented below them. A section that has nothing
 * left is removed with its heading.
 */
function withoutOwnPoints(markdown: string): string {
  if (!isPrivate(markdown)) return markdown
  const sections = markdown.split(/^(?=##\s)/m)
  return sections.map((section) => (isPrivate(section) ? sectionForOthers(section) : section)).join('')
}

function sectionForOthers(section: string): string {
  const all = pointsOf(section)
  const remaining = withoutPrivate(all)
  // A name above points that are all removed goes with them.
  const names = new Set(all.filter((point, at) => NAME_ALONE.test(point) && isAbove(point, all[at + 1])))
  const points = remaining.filter((point, at) => !names.has(point) || isAbove(point, remaining[at + 1]))
  return points.every((point) => !point.trim() || /^##\s/.test(point)) ? '' : points.join('\n')
}

function withoutPrivate(points: string[]): string[] {
  /** The last private point, until another one stands as far to the left. */
  let own = { indent: Number.POSITIVE_INFINITY, isQuote: false }
  return points.filter((point) => {
    const [indent, isQuote] = [point.search(/\S/), /^\s*>/.test(point)]
    const isHeading = /^\s*#{1,6}\s/.test(point)
    // The translation of a point is quoted below the point, and belongs to it.
    const isTranslation = isQuote && !own.isQuote && !isPrivate(point)
    if (isHeading || (indent >= 0 && indent <= own.indent && !isTranslation)) {
      // Everything up to the next heading stands below a heading.
      const level = isHeading ? -1 : indent
      own = { indent: isPrivate(point) ? level : Number.POSITIVE_INFINITY, isQuote }
    }
    return indent < 0 || indent < own.indent
  })
}

/** An item that only names what its own items are about, as in "- **Ann**". */
const NAME_ALONE = /^\s*[-*+]\s+\*\*[^*\n]+\*\*:?\s*$/
const isAbove = (point: string, next = '') => next.search(/\S/) > point.search(/\S/)

/** Matches a line that begins an item, a heading, a quote or a row of a table. */
const BEGINS = /^\s*(?:(?:[-*+]|\d{1,9}[.)]|#{1,6})\s|[>|•])/

/** Splits a text at its points. A point can have several lines, and its mark is at the end of the last one. */
function pointsOf(markdown: string): string[] {
  const points: string[][] = []
  let isOpen = false
  for (const line of markdown.split('\n')) {
    if (isOpen && line.trim() && !BEGINS.test(line)) points.at(-1)!.push(line)
    else points.push([line])
    isOpen = line.trim() !== '' && !/^\s*(?:#{1,6}\s|\|)/.test(line)
  }
  return points.map((lines) => lines.join('\n'))
}

const SHARED_WITH_NOTE = 0.6
const SHARED_WITH_SPEECH = 0.5
const SENTENCE_END = /[.!?。！？\n]/

/**
 * Returns a function that tells whether an item comes only from the user's notes. Most items have an anchor that says where they
 * come from. The others are compared with the notes and with what was said in the meeting.
 */
export function ownItems(notes: string, segments: { text: string }[]): (item: string) => boolean {
  const noted = withoutRevisions(notes).split('\n').map(termSet)
  let said: Set<string>[] | undefined
  return (item) => {
    if (isPrivate(item)) return true
    const words = termSet(item)
    if (hasAnchor(item) || !noted.some((note) => shareTerms(words, note, SHARED_WITH_NOTE))) return false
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
  const forAll = new Set(points.filter((point) => !isPrivate(point)).map((point) => point.trim()))
  const own = points.filter(isPrivate).map((point) => ({ mark: markOf(point), words: termSet(point) }))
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
      if (!text || text.startsWith('#') || isPrivate(point)) return point
      const same = known.get(text)
      if (same) return point.replace(point.trim(), () => same)
      const translated = hasAnchor(point) ? undefined : markOf(original ?? '')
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
  const noted = isPrivate(marked) ? pointsOf(marked).filter(isPrivate).map(termSet) : []
  if (noted.length === 0) return false
  const told = text.split(SENTENCE_END).map(termSet)
  return noted.some((own) => told.some((sentence) => shareTerms(own, sentence, SHARED_WITH_NOTE)))
}

const termSet = (text: string) => new Set(terms(stripAnchors(text)))
