// What the page of a person or project looks like: first what holds today and what held before, then the user's own
// sections, and last a log with a line for each meeting.

import { aliasesIn, splitFrontmatter, unquoteYaml } from '../../shared/front-matter.ts'
import { mainHeading } from '../../shared/prose.ts'
import { joinPage, splitPage, withProperty } from './front-lines.ts'

interface Section {
  title: string
  text: string
}

interface Layout {
  front: string[]
  heading: string
  /** What stands above the first section. */
  preamble: string
  sections: Section[]
}

function layoutOf(page: string): Layout {
  const { front, body } = splitFrontmatter(page.replaceAll('\r\n', '\n'))
  const [opening = '', ...parts] = body.split(/^## /m)
  const { 0: heading = '', index = 0 } = /^# .*$/m.exec(opening) ?? {}
  const around = [opening.slice(0, index), opening.slice(index + heading.length)]
  const sections = parts.map((part) => {
    const [title = ''] = part.split('\n', 1)
    return { title: title.trimEnd(), text: withoutBlankEdges(part.slice(title.length)) }
  })
  return {
    front: front.split('\n').filter((line) => line.trim()),
    heading: heading.trimEnd(),
    preamble: around.map(withoutBlankEdges).filter(Boolean).join('\n\n'),
    sections,
  }
}

function pageOf({ front, heading, preamble, sections }: Layout): string {
  const head = front.length > 0 ? `---\n${front.join('\n')}\n---\n\n` : ''
  const blocks = sections.map(({ title, text }) => `## ${title}\n${text && `\n${text}`}`)
  return `${head}${[heading, preamble, ...blocks].filter(Boolean).join('\n\n')}\n`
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
  const title =
    titleIn(front) ||
    (mainHeading(body)
      ?.text.replace(/(?<=\s)#+$/, '')
      .trim() ??
      '')
  return title.replace(/[(（][^()（）]*[)）]$/, '').trim()
}

export function titleIn(front: string): string {
  return unquoteYaml(/^title:(.*)$/m.exec(front)?.[1] ?? '').trim()
}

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
  const { front, heading, preamble, sections } = layoutOf(page)
  const opening = withoutEntries(preamble, DATED)
  const entries = opening.entries
  const log = sections.find(isTitled('Log'))
  const last = sections.at(-1)
  if (log) {
    entries.push(log.text)
  } else if (last) {
    // Entries used to be added at the end of a page, whatever section that was in.
    const ending = withoutEntries(last.text, OF_A_MEETING)
    last.text = ending.text
    entries.push(...ending.entries)
  }

  const current = { title: 'Current', text: update.current.trim() }
  const past = update.history.trim() || (sections.find(isTitled('History'))?.text ?? '')
  const history = past ? [{ title: 'History', text: past }] : []
  const rebuilt = sections.flatMap((section) => {
    if (isTitled('Log')(section)) return []
    if (isTitled('Current')(section)) return current
    return isTitled('History')(section) ? history : section
  })
  if (!rebuilt.includes(current)) rebuilt.unshift(current)
  if (!sections.some(isTitled('History'))) rebuilt.splice(rebuilt.indexOf(current) + 1, 0, ...history)

  return pageOf({
    front: verified(front, update),
    heading: heading || `# ${update.name}`,
    preamble: opening.text,
    sections: [...rebuilt, { title: 'Log', text: entries.filter(Boolean).join('\n') }],
  })
}

function verified(front: string[], { kind, verifiedAt }: EntityPageUpdate): string[] {
  const tags = front.some((line) => line.startsWith('tags:')) ? [] : [`tags: [${kind}]`]
  return withProperty([...front, ...tags], 'last_verified', `last_verified: ${verifiedAt.toISOString()}`)
}

/** When somebody last looked whether a page is right; 0 for never. */
export function verifiedAt(page: string): number {
  const { front } = splitFrontmatter(page)
  return Date.parse(unquoteYaml(/^last_verified:(.*)$/m.exec(front)?.[1] ?? '')) || 0
}

/** An entry of the log, with what is indented below it. */
const DATED = /^- \d{4}-\d{2}.*(?:\n[ \t]+\S.*)*\n?/gm
/** Users date their own lists too, but not as this application writes its entries. */
const OF_A_MEETING = /^- \d{4}-\d{2}-\d{2} — .*(?:\n[ \t]+\S.*)*\n?/gm

function withoutEntries(text: string, pattern: RegExp): { text: string; entries: string[] } {
  const entries = (text.match(pattern) ?? []).map((entry) => entry.trimEnd())
  if (entries.length === 0) return { text, entries }
  const rest = text
    .replace(pattern, '')
    .replace(INTRODUCTION, '')
    .replace(/\n{3,}/g, '\n\n')
  return { text: withoutBlankEdges(rest), entries }
}

/** Stands above the entries of a page that has no sections yet. */
const INTRODUCTION = /^Meetings (?:with|about) .*:$/m

export function newEntityPage(tag: EntityTag, name: string, entries: string[]): string {
  const introduction = `Meetings ${tag === 'person' ? 'with' : 'about'} ${name}:`
  return `---\ntags: [${tag}]\n---\n\n# ${name}\n\n${introduction}\n\n${entries.join('\n')}\n`
}

export type EntityTag = 'person' | 'project' | 'company'

/** The page with a further entry in its log. One without any sections just ends with its entries. */
export function withEntry(page: string, entry: string): string {
  const log = /^## log[ \t]*$/im.exec(page)
  const next = log ? page.indexOf('\n## ', log.index + log[0].length) : -1
  if (next >= 0) return `${page.slice(0, next).trimEnd()}\n${entry}\n${page.slice(next)}`
  const isFirst = !log && /^## /m.test(page)
  return `${page}${page.endsWith('\n') ? '' : '\n'}${isFirst ? '\n## Log\n\n' : ''}${entry}\n`
}

export function withHeading(page: string, name: string): string {
  return page.replace(/^#[ \t].*$/m, () => `# ${name}`)
}

/** One page out of two about the same person: what both say stands there once. */
export function mergePages(page: string, other: string): string {
  const into = layoutOf(page)
  const from = layoutOf(other)
  into.preamble = withMore(into.preamble, from.preamble)
  const sections = new Map(into.sections.map((section) => [section.title.toLowerCase(), section]))
  const others = from.sections.filter((section) => {
    const same = sections.get(section.title.toLowerCase())
    if (same) same.text = withMore(same.text, section.text)
    return !same
  })
  const log = into.sections.findIndex(isTitled('Log'))
  into.sections.splice(log < 0 ? into.sections.length : log, 0, ...others)
  return aliasesIn(splitFrontmatter(other).front).reduce(withAlias, pageOf(into))
}

function withMore(text: string, more: string): string {
  const said = text.split('\n\n')
  return [...said, ...more.split('\n\n').filter((paragraph) => !said.includes(paragraph))]
    .filter(Boolean)
    .join('\n\n')
}

/** The page with another name in its front matter, so that a mention of it still leads here. */
export function withAlias(page: string, name: string): string {
  // The registry reads a list in brackets, parted by commas.
  const alias = name.replace(/[\s,[\]]+/g, ' ').trim()
  const { lines, body, hasFront } = splitPage(page)
  const aliases = aliasesIn(lines.join('\n'))
  if (aliases.some((known) => known.toLowerCase() === alias.toLowerCase())) return page
  const line = `aliases: [${[...aliases, alias].join(', ')}]`
  return joinPage(withProperty(lines, 'aliases', line), hasFront ? body : `\n${body}`)
}
