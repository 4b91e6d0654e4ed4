// What the page of a person or project looks like: first what holds today and what held before, then the user's own
// sections, and last a log with a line for each meeting.

import { aliasesIn, fieldIn, itemsIn, splitFrontmatter } from '../../shared/knowledge/front-matter.ts'
import { propertiesIn } from '../../shared/knowledge/front-properties.ts'
import { mainHeading } from '../../shared/knowledge/prose.ts'
import { byCharacters } from '../../shared/text.ts'
import { changeFront, endedLike, withItems, withLines, withProperty } from './front-lines.ts'

interface Section {
  title: string
  text: string
}

interface Layout {
  front: string
  heading: string
  /** What stands above the first section. */
  preamble: string
  sections: Section[]
}

/** These are written anew, so what a second one of them says must not be overlooked. */
const OWN_SECTIONS = ['current', 'history', 'log']

function layoutOf(page: string): Layout {
  const { front, body } = splitFrontmatter(page.replaceAll('\r\n', '\n'))
  const [opening = '', ...parts] = body.split(/^## /m)
  const { 0: heading = '', index = 0 } = /^# .*$/m.exec(opening) ?? {}
  const around = [opening.slice(0, index), opening.slice(index + heading.length)]
  const sections: Section[] = []
  for (const part of parts) {
    const [line = ''] = part.split('\n', 1)
    const section = { title: line.trimEnd(), text: withoutBlankEdges(part.slice(line.length)) }
    const same = OWN_SECTIONS.includes(section.title.toLowerCase()) && sections.find(isTitled(section.title))
    if (same) same.text = [same.text, section.text].filter(Boolean).join('\n\n')
    else sections.push(section)
  }
  return {
    front,
    heading: heading.trimEnd(),
    preamble: around.map(withoutBlankEdges).filter(Boolean).join('\n\n'),
    sections,
  }
}

/** `before` is the page as it was: its lines go on to end as they did. */
function pageOf({ front, heading, preamble, sections }: Layout, before: string): string {
  const head = front ? `---\n${front}\n---\n\n` : ''
  const blocks = sections.map(({ title, text }) => `## ${title}\n${text && `\n${text}`}`)
  return endedLike(before, `${head}${[heading, preamble, ...blocks].filter(Boolean).join('\n\n')}\n`)
}

function withoutBlankEdges(text: string): string {
  return text.trimEnd().replace(/^(?:[^\S\n]*\n)+/, '')
}

function isTitled(wanted: string): (section: Section) => boolean {
  return ({ title }) => title.toLowerCase() === wanted.toLowerCase()
}

/** What a page is called, without what only tells two of a name apart: "Ann Lee (Acme)" is "Ann Lee". */
export function displayName(page: string): string {
  const { front, body } = splitFrontmatter(page)
  // Markdown lets a heading end as it begins.
  const heading = mainHeading(body)?.text.replace(/(?<=\s)#+$/, '') ?? ''
  return (fieldIn(front, 'title') || heading.trim()).replace(QUALIFIER, '').trim()
}

const QUALIFIER = /(?<!\s)\s*[(（][^()（）]*[)）]$/

export function sectionText(page: string, title: string): string {
  return layoutOf(page).sections.find(isTitled(title))?.text ?? ''
}

interface EntityPageUpdate {
  name: string
  kind: string
  /** Markdown, as the history. */
  current: string
  /** Empty to keep what the page has. */
  history: string
  /** When the sources of both were read. */
  verifiedAt: Date
}

/** The page with other sections "Current" and "History". What the user wrote elsewhere stays. */
export function rebuildEntityPage(page: string, update: EntityPageUpdate): string {
  const { front, heading, preamble, sections, log } = withoutLog(layoutOf(page))
  const current = { title: 'Current', text: update.current.trim() }
  const past = update.history.trim() || (sections.find(isTitled('History'))?.text ?? '')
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

/** Takes the log out of a page. Without a section for it, its entries stand at the end, whatever section that is in. */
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

/** When somebody last looked whether a page is right; 0 for never. */
export function verifiedAt(page: string): number {
  const { front } = splitFrontmatter(page)
  return Date.parse(fieldIn(front, 'last_verified')) || 0
}

/** An entry of the log, with what is indented below it. */
const DATED = /^- \d{4}-\d{2}.*(?:\n[ \t]+\S.*)*\n?/gm
/** Users date their own lists too, but not as this application writes its entries. */
const OF_A_MEETING = /^- \d{4}-\d{2}-\d{2} — .*(?:\n[ \t]+\S.*)*\n?/gm

function withoutEntries(text: string, pattern: RegExp): { text: string; entries: string[] } {
  const entries = (text.match(pattern) ?? []).map((entry) => entry.trimEnd())
  if (entries.length === 0) return { text, entries }
  const rest = text
    .replace(INTRODUCTION, '')
    .replace(pattern, '')
    .replace(/\n{3,}/g, '\n\n')
  return { text: withoutBlankEdges(rest), entries }
}

/** Stands above the entries of a page that has no sections yet. */
const INTRODUCTION = /^Meetings (?:with|about) .*:\n+(?=- \d{4}-\d{2})/m

export function newEntityPage(tag: EntityTag, name: string, entries: string[]): string {
  const introduction = `Meetings ${tag === 'person' ? 'with' : 'about'} ${name}:`
  return `---\ntags: [${tag}]\n---\n\n# ${name}\n\n${introduction}\n\n${entries.join('\n')}\n`
}

export type EntityTag = 'person' | 'project' | 'company'

/** Finds among the lines of a page the one that an entry takes the place of; -1 when there is none. */
export type FindEarlier = (lines: string[]) => number

/** The page with a further entry in its log. One without any sections just ends with its entries. */
export function withEntry(page: string, entry: string, findEarlier?: FindEarlier): string {
  return endedLike(page, pageWithEntry(page, entry, findEarlier))
}

function pageWithEntry(page: string, entry: string, findEarlier?: FindEarlier): string {
  const lines = page.split('\n')
  const earlier = findEarlier?.(lines) ?? -1
  if (earlier >= 0) return lines.with(earlier, entry).join('\n')
  const log = /^## log[ \t]*$/im.exec(page)
  const next = log ? page.indexOf('\n## ', log.index + log[0].length) : -1
  if (next >= 0) return `${page.slice(0, next).trimEnd()}\n${entry}\n${page.slice(next)}`
  const isFirst = !log && /^## /m.test(page)
  return `${page}${page.endsWith('\n') ? '' : '\n'}${isFirst ? '\n## Log\n\n' : ''}${entry}\n`
}

/** The page of somebody who turns out to be called otherwise. */
export function withName(page: string, name: string): string {
  const renamed = (title: string) => `${name}${QUALIFIER.exec(title)?.[0] ?? ''}`
  const { head, body } = splitFrontmatter(page)
  const heading = mainHeading(body)
  const text = heading
    ? `${body.slice(0, heading.start)}# ${renamed(heading.text)}${body.slice(heading.end)}`
    : body
  return changeFront(head + text, (front) => {
    const title = fieldIn(front, 'title')
    return title ? withProperty(front, 'title', JSON.stringify(renamed(title))) : front
  })
}

/** One page out of two about the same person: what both say stands there once. */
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

/** By date. A meeting at which both names were heard has left its entry in each. */
function mergeLogs(log: string, other: string): string {
  const [entries, others] = [log, other].map((text) =>
    text.split(/^(?=- \d{4}-\d{2})/m).map(withoutBlankEdges),
  )
  const dayOf = (entry: string) => /^- (\d{4}\S+)/.exec(entry)?.[1] ?? ''
  return [...entries!, ...others!.filter((entry) => !entries!.includes(entry))]
    .filter(Boolean)
    .sort((one, next) => byCharacters(dayOf(one), dayOf(next)))
    .join('\n')
}

/** Where both pages have a property the first one's stays; lists get the items of both. */
function mergeProperties(front: string, other: string): string {
  const own = new Set(['title', ...propertiesIn(front).map(({ key }) => key.toLowerCase())])
  const more = propertiesIn(other).filter(({ key }) => !own.has(key.toLowerCase()))
  const merged = more.reduce((all, { start, end }) => withLines(all, other.slice(start, end)), front)
  return ['tags', 'aliases'].reduce((all, key) => {
    const items = itemsIn(other, key)
    return items.length > 0 ? withItems(all, key, [...itemsIn(all, key), ...items]) : all
  }, merged)
}

/** The page with another name in its front matter, so that a mention of it still leads here. */
export function withAlias(page: string, name: string): string {
  // The user edits all names in one line, where commas part them.
  const alias = name.replace(/[\s,[\]]+/g, ' ').trim()
  return changeFront(page, (front) => {
    const aliases = aliasesIn(front)
    const isKnown = aliases.some((known) => known.toLowerCase() === alias.toLowerCase())
    return isKnown ? front : withItems(front, 'aliases', [...aliases, alias])
  })
}
