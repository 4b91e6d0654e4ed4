// Reads and writes the layout of a page about a person or project. It has a section "Current" with what is true today,
// a section "History" with what was true before, the user's own sections, and at the end a log with a line for each
// meeting.

import { aliasesIn, fieldIn, itemsIn, splitFrontmatter } from '../../../shared/knowledge/front-matter.ts'
import { propertiesIn } from '../../../shared/knowledge/front-properties.ts'
import { mainHeading } from '../../../shared/knowledge/prose.ts'
import { byCharacters, withoutBlankLines } from '../../../shared/text.ts'
import { changeFront, withItems, withLineEndsOf, withLines, withProperty } from '../edit-front-matter.ts'
import { titleHeading } from '../title-heading.ts'

interface Section {
  title: string
  text: string
}

interface Layout {
  front: string
  heading: string
  /** The text above the first section. */
  preamble: string
  sections: Section[]
}

/** The sections that Ombrel writes. If a page has one of them twice, the two are joined so that no text is lost. */
const OWN_SECTIONS = ['current', 'history', 'log']

function layoutOf(page: string): Layout {
  const { front, body } = splitFrontmatter(page.replaceAll('\r\n', '\n'))
  const [opening = '', ...parts] = body.split(/^## /m)
  const { 0: heading = '', index = 0 } = /^# .*$/m.exec(opening) ?? {}
  const around = [opening.slice(0, index), opening.slice(index + heading.length)]
  const sections: Section[] = []
  for (const part of parts) {
    const [line = ''] = part.split('\n', 1)
    const section = { title: line.trimEnd(), text: withoutBlankLines(part.slice(line.length)) }
    const same = OWN_SECTIONS.includes(section.title.toLowerCase()) && sections.find(isTitled(section.title))
    if (same) same.text = [same.text, section.text].filter(Boolean).join('\n\n')
    else sections.push(section)
  }
  return {
    front,
    heading: heading.trimEnd(),
    preamble: around.map(withoutBlankLines).filter(Boolean).join('\n\n'),
    sections,
  }
}

/** Returns the text of a page with this layout. `before` is the old text, whose kind of line ends is kept. */
function pageOf({ front, heading, preamble, sections }: Layout, before: string): string {
  const head = front ? `---\n${front}\n---\n\n` : ''
  const blocks = sections.map(({ title, text }) => `## ${title}\n${text && `\n${text}`}`)
  return withLineEndsOf(before, `${head}${[heading, preamble, ...blocks].filter(Boolean).join('\n\n')}\n`)
}

function isTitled(wanted: string): (section: Section) => boolean {
  return ({ title }) => title.toLowerCase() === wanted.toLowerCase()
}

/**
 * Returns the name in the title of a page, without an addition in brackets: for "Ann Lee (Acme)", this is "Ann Lee".
 */
export function displayName(page: string): string {
  const { front, body } = splitFrontmatter(page)
  return withoutAddition(fieldIn(front, 'title') || (mainHeading(body)?.text ?? ''))
}

function withoutAddition(title: string): string {
  // In Markdown, a heading can end with "#" too.
  return title.replace(/\s#+$/, '').replace(QUALIFIER, '').trim()
}

const QUALIFIER = /(?<!\s)\s*[(（][^()（）]*[)）]$/

export function sectionText(page: string, title: string): string {
  return layoutOf(page).sections.find(isTitled(title))?.text ?? ''
}

interface EntityPageUpdate {
  name: string
  kind: string
  /** The new section "Current", in Markdown. */
  current: string
  /** The new section "History", in Markdown. Without one, the page keeps what it has. */
  history?: string
  /** When the sources of both sections were read. */
  verifiedAt: Date
}

/** Replaces the sections "Current" and "History" of a page. Everything that the user wrote elsewhere stays. */
export function rebuildEntityPage(page: string, update: EntityPageUpdate): string {
  const { front, heading, preamble, sections, log } = withoutLog(layoutOf(page))
  const current = { title: 'Current', text: update.current.trim() }
  const past = update.history?.trim() ?? sections.find(isTitled('History'))?.text
  const history = past ? [{ title: 'History', text: past }] : []
  const rebuilt = sections.flatMap((section) => {
    if (isTitled('Current')(section)) return current
    return isTitled('History')(section) ? history : section
  })
  if (!rebuilt.includes(current)) rebuilt.unshift(current)
  if (!sections.some(isTitled('History'))) rebuilt.splice(rebuilt.indexOf(current) + 1, 0, ...history)

  const layout = {
    front: verified(front, update),
    heading: heading || `# ${update.name}`,
    preamble,
    sections: [...rebuilt, { title: 'Log', text: log }],
  }
  return pageOf(layout, page)
}

interface PartedLayout extends Layout {
  log: string
}

/**
 * Takes the log out of a page. A page without a section "Log" can have log entries above its first section and at the
 * end of the last one.
 */
function withoutLog(layout: Layout): PartedLayout {
  const opening = withoutEntries(layout.preamble, DATED)
  const sections = layout.sections.filter((section) => !isTitled('Log')(section))
  const log = layout.sections.find(isTitled('Log'))
  const last = log ? undefined : sections.pop()
  const ending = withoutEntries(last?.text ?? '', OF_A_MEETING)
  return {
    ...layout,
    preamble: opening.text,
    sections: last ? [...sections, { ...last, text: ending.text }] : sections,
    log: [...opening.entries, ...ending.entries, log?.text].filter(Boolean).join('\n'),
  }
}

function verified(front: string, { kind, verifiedAt }: EntityPageUpdate): string {
  const tagged = propertiesIn(front, 'tags').length > 0 ? front : withItems(front, 'tags', [kind])
  return withProperty(tagged, 'last_verified', verifiedAt.toISOString())
}

/** Returns when the page was last compared with its sources, or 0 for never. */
export function verifiedAt(page: string): number {
  const { front } = splitFrontmatter(page)
  return Date.parse(fieldIn(front, 'last_verified')) || 0
}

export function withoutVerification(page: string): string {
  return changeFront(page, (front) => withProperty(front, 'last_verified', null))
}

/** Finds list items that begin with a date, with the lines that are indented below them. */
const DATED = /^- \d{4}-\d{2}.*(?:\n[ \t]+\S.*)*\n?/gm
/** Finds only entries that Ombrel has written for a meeting. Users write lists with dates too, but in another form. */
const OF_A_MEETING = /^- \d{4}-\d{2}-\d{2} — .*(?:\n[ \t]+\S.*)*\n?/gm

function withoutEntries(text: string, pattern: RegExp): { text: string; entries: string[] } {
  const entries = (text.match(pattern) ?? []).map((entry) => entry.trimEnd())
  if (entries.length === 0) return { text, entries }
  const rest = text
    .replace(INTRODUCTION, '')
    .replace(pattern, '')
    .replace(/\n{3,}/g, '\n\n')
  return { text: withoutBlankLines(rest), entries }
}

/** The sentence above the log entries of a new page, which has no sections yet. */
const INTRODUCTION = /^Meetings (?:with|about) .*:\n+(?=- \d{4}-\d{2})/m

export function newEntityPage(tag: EntityTag, name: string, entries: string[]): string {
  const introduction = `Meetings ${tag === 'person' ? 'with' : 'about'} ${name}:`
  return `---\ntags: [${tag}]\n---\n\n# ${name}\n\n${introduction}\n\n${entries.join('\n')}\n`
}

export type EntityTag = 'person' | 'project' | 'company'

/** Returns which line of a page an entry should replace, -1 when it is a new one, or null when the user has deleted it. */
export type FindEarlier = (lines: string[]) => number | null

/** Adds an entry to the log of a page. A page without any sections gets it at the end. */
export function withEntry(page: string, entry: string, findEarlier?: FindEarlier): string {
  return withLineEndsOf(page, pageWithEntry(page, entry, findEarlier))
}

function pageWithEntry(page: string, entry: string, findEarlier?: FindEarlier): string {
  const lines = page.split('\n')
  const earlier = findEarlier ? findEarlier(lines) : -1
  if (earlier === null) return page
  if (earlier >= 0) return lines.with(earlier, entry).join('\n')
  const log = /^## log[ \t]*$/im.exec(page)
  const next = log ? page.indexOf('\n## ', log.index + log[0].length) : -1
  if (next >= 0) return `${page.slice(0, next).trimEnd()}\n${entry}\n${page.slice(next)}`
  const isFirst = !log && /^## /m.test(page)
  return `${page}${page.endsWith('\n') ? '' : '\n'}${isFirst ? '\n## Log\n\n' : ''}${entry}\n`
}

/** Changes the name in the title and the heading of a page. An addition in brackets stays. */
export function withName(page: string, name: string): string {
  const renamed = (title: string) => `${name}${QUALIFIER.exec(title)?.[0] ?? ''}`
  const { head, body } = splitFrontmatter(page)
  const heading = titleHeading(page, withoutAddition)
  const text = heading
    ? `${body.slice(0, heading.start)}# ${renamed(heading.text)}${body.slice(heading.end)}`
    : body
  return changeFront(head + text, (front) => {
    const title = fieldIn(front, 'title')
    return title ? withProperty(front, 'title', JSON.stringify(renamed(title))) : front
  })
}

/** Makes one page out of two about the same person. Paragraphs that both pages have are kept once. */
export function mergePages(page: string, other: string): string {
  const into = withoutLog(layoutOf(page))
  const from = withoutLog(layoutOf(other))
  const sections = new Map(into.sections.map((section) => [section.title.toLowerCase(), section]))
  for (const section of from.sections) {
    const same = sections.get(section.title.toLowerCase())
    if (same) same.text = withMore(same.text, section.text)
    else into.sections.push(section)
  }
  const log = mergeLogs(into.log, from.log)
  if (log) into.sections.push({ title: 'Log', text: log })
  const merged = {
    ...into,
    front: mergeProperties(into.front, from.front),
    preamble: withMore(into.preamble, from.preamble),
  }
  return pageOf(merged, page)
}

function withMore(text: string, more: string): string {
  const said = text.split('\n\n')
  return [...said, ...more.split('\n\n').filter((paragraph) => !said.includes(paragraph))]
    .filter(Boolean)
    .join('\n\n')
}

/** Merges two logs by date. Equal entries are kept once, since one meeting may have added a line to both pages. */
function mergeLogs(log: string, other: string): string {
  const [entries, others] = [log, other].map((text) =>
    text.split(/^(?=- \d{4}-\d{2})/m).map(withoutBlankLines),
  )
  const dayOf = (entry: string) => /^- (\d{4}\S+)/.exec(entry)?.[1] ?? ''
  return [...entries!, ...others!.filter((entry) => !entries!.includes(entry))]
    .filter(Boolean)
    .sort((one, next) => byCharacters(dayOf(one), dayOf(next)))
    .join('\n')
}

/** Merges the properties of two pages. The first page wins, but tags and aliases are taken from both. */
function mergeProperties(front: string, other: string): string {
  const own = new Set(['title', ...propertiesIn(front).map(({ key }) => key.toLowerCase())])
  const more = propertiesIn(other).filter(({ key }) => !own.has(key.toLowerCase()))
  const merged = more.reduce((all, { start, end }) => withLines(all, other.slice(start, end)), front)
  return ['tags', 'aliases'].reduce((all, key) => {
    const items = itemsIn(other, key)
    return items.length > 0 ? withItems(all, key, [...itemsIn(all, key), ...items]) : all
  }, merged)
}

/** Adds another name to the aliases of a page, so that mentions of that name still find the page. */
export function withAlias(page: string, name: string): string {
  // The user edits all aliases in one field, separated by commas, so no alias may contain one.
  const alias = name.replace(/[\s,[\]]+/g, ' ').trim()
  return changeFront(page, (front) => {
    const aliases = aliasesIn(front)
    const isKnown = aliases.some((known) => known.toLowerCase() === alias.toLowerCase())
    return isKnown ? front : withItems(front, 'aliases', [...aliases, alias])
  })
}
