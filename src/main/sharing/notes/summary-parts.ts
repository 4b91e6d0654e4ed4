// Finds the sections of a meeting's summary, and the points in them for an email. References to a moment of the
// transcript, such as "[@12:03]", stay in the texts unless a function says that it removes them.

import { stripAnchors } from '../../../shared/meetings/summary-anchors.ts'
import { inOneLine } from '../../../shared/text.ts'

export interface SummarySection {
  /** The line with the heading. Empty for the text before the first heading. */
  head: string
  lines: string[]
}

export interface SummaryPoint {
  /** What the point is about, as in "Price". */
  head?: string
  text: string
  sub?: string[]
}

export interface PersonBlock {
  name: string
  items: string[]
}

const MOST_SUB = 8
const MOST_ITEMS = 6

/** Matches one of these headings. The summary can be in many languages, and its headings are in the same language. */
const headingPattern = (...words: string[]) => new RegExp(`^(?:${words.join('|')})$`, 'iu')
export const DECISIONS = headingPattern(
  '(?:key )?decisions?(?: made)?|决定(?:事项)?|决策|决议|结论|決定(?:事項)?|決策|決議|結論|결정 ?사항',
  '(?:getroffene )?entscheidungen|beschlüsse|décisions(?: prises)?|decisiones(?: tomadas)?|decisões(?: tomadas)?',
  'decisioni(?: prese)?|besluiten|beslissingen|(?:принятые )?решения|(?:các )?quyết định|keputusan|mga (?:desisyon|pasya)',
  'القرارات|निर्णय|การตัดสินใจ|มติ(?:ที่ประชุม)?',
)
export const KEY_POINTS = headingPattern(
  'key (?:discussion )?points|讨论要点|要点|主要讨论|核心讨论|討論要點|重點討論',
)
export const BY_PERSON = headingPattern(
  'by (?:person|participant)|每人要点|每人|按人|各人(?:要點)?|每人要點|(?:人|人物|参加者|発言者)(?:別|ごと)|(?:인물|사람|참석자|참가자|개인)별',
  '(?:beiträge )?(?:nach|pro|je) (?:person(?:en)?|teilnehmer)|par (?:personne|participant)|por (?:persona|pessoa|participante)',
  'per (?:persona|partecipante|persoon|deelnemer|orang|individu)|по (?:участникам|людям|персонам)|theo (?:từng )?(?:người|cá nhân)',
  'berdasarkan orang|mengikut (?:orang|individu)|(?:ayon sa|bawat) tao|حسب (?:الشخص|الأشخاص|المشاركين)|व्यक्ति(?: के अनुसार|वार)',
  '(?:แยก)?ตามบุคคล|รายบุคคล',
)
export const OPEN_QUESTIONS = headingPattern(
  'open (?:question|item)s?|待定(?:事项)?|待解决|遗留问题|未决问题|问题|待定事項|待解決(?:問題)?|未決(?:事項|問題)|未解決(?:事項|の(?:質問|課題|問題))',
  '미해결 (?:질문|사항)|미결 ?사항|offene (?:fragen|punkte)|questions (?:ouvertes|en suspens)|points ouverts',
  '(?:preguntas|cuestiones) (?:abiertas|pendientes)|(?:questões|perguntas) (?:em aberto|abertas)|(?:domande|questioni) aperte',
  'open(?:staande)? (?:vragen|punten)|открытые вопросы|(?:các )?câu hỏi (?:còn )?(?:mở|bỏ ngỏ)|pertanyaan terbuka|soalan terbuka',
  'mga bukas na (?:tanong|katanungan)|(?:ال)?أسئلة (?:ال)?مفتوحة|खुले प्रश्न|คำถามที่ยัง(?:เปิดอยู่|ไม่ได้คำตอบ)',
)

/** Summaries in two languages have both in a heading, as in "## 決定事項 / Decisions". One of them has to match. */
export function hasHeading({ head }: SummarySection, name: RegExp): boolean {
  const words = inOneLine(head.replace(/^#+|\*\*/g, ''))
  return [words, ...words.split(' / ')].some((half) => name.test(half.replace(/[:：]$/, '').trim()))
}

export function summarySections(markdown: string): SummarySection[] {
  const sections: SummarySection[] = []
  for (const line of markdown.split('\n')) {
    if (/^##\s/.test(line)) sections.push({ head: line.trim(), lines: [] })
    else if (sections.length > 0) sections.at(-1)!.lines.push(line)
    else if (line.trim()) sections.push({ head: '', lines: [line] })
  }
  return sections
}

const TOP_BULLET = /^[-*+]\s+/
const INDENTED_BULLET = /^\s+[-*+]\s+/
const ANY_BULLET = /^\s*[-*+]\s+/

/** Returns a line without its bullet, its formatting and its reference to the transcript. */
export function plainText(line: string): string {
  return withoutMarks(stripAnchors(line))
}

function withoutMarks(line: string): string {
  const words = line.replace(ANY_BULLET, '').replace(/\[([^[\]]*)\]\([^()]*\)/g, '$1')
  return inOneLine(words.replace(/\*\*|__|`/g, ''))
}

/** The summary has a dash where a section is empty. */
const hasContent = (text: string) => text !== '' && text !== '—' && text !== '-'

/** Returns the paragraphs of these lines as one text, without quoted lines, which repeat them in a second language. */
export function recapOf(lines: string[]): string {
  return lines
    .filter((line) => line.trim() && !ANY_BULLET.test(line) && !/^\s*[#>]/.test(line))
    .map(plainText)
    .filter(hasContent)
    .join(' ')
}

/** Returns the points of a section, each with the points below it. */
export function topicPoints(lines: string[]): SummaryPoint[] {
  const points: SummaryPoint[] = []
  for (const line of lines) {
    if (TOP_BULLET.test(line)) {
      const point = pointIn(line.replace(TOP_BULLET, '').trim())
      if (point.head || hasContent(point.text)) points.push(point)
    } else if (INDENTED_BULLET.test(line) && points.length > 0) {
      const text = withoutMarks(line)
      const point = points.at(-1)!
      const sub = point.sub ?? []
      if (hasContent(text) && sub.length < MOST_SUB) point.sub = [...sub, text]
    }
  }
  return points
}

/** Reads a point. In "**Price**: €16,500" the bold text says what it is about. */
function pointIn(bullet: string): SummaryPoint {
  const end = bullet.startsWith('**') ? bullet.indexOf('**', 2) : -1
  const head = end > 2 ? plainText(bullet.slice(2, end)) : ''
  if (!head) return { text: withoutMarks(bullet) }
  return { head, text: withoutMarks(bullet.slice(end + 2).replace(/^\s*[:：]?\s*/, '')) }
}

/** Returns the first lines of a section that has no points. */
export function plainPoints(lines: string[]): SummaryPoint[] {
  const texts = lines.filter((line) => !line.trim().startsWith('>')).map(plainText)
  return texts
    .filter((text) => hasContent(text) && !text.startsWith('#'))
    .slice(0, 3)
    .map((text) => ({ text }))
}

/** Returns the points of a section that is ordered by person. */
export function personBlocks(lines: string[]): PersonBlock[] {
  const blocks: PersonBlock[] = []
  for (const line of lines) {
    if (TOP_BULLET.test(line)) {
      const name = plainText(line)
        .replace(/[:：]$/, '')
        .trim()
      if (name) blocks.push({ name, items: [] })
    } else if (INDENTED_BULLET.test(line) && blocks.length > 0) {
      const text = withoutMarks(line)
      const { items } = blocks.at(-1)!
      if (hasContent(text) && items.length < MOST_ITEMS) items.push(text)
    }
  }
  return blocks.filter(({ items }) => items.length > 0)
}

export function topBullets(lines: string[]): string[] {
  return lines
    .filter((line) => TOP_BULLET.test(line))
    .map(withoutMarks)
    .filter(hasContent)
}
