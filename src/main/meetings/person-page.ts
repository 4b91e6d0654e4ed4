import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { splitFrontmatter, stripFrontmatter } from '../../shared/front-matter.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText } from '../foundation/read-text.ts'
import { deleteWikiPage } from '../knowledge/pages.ts'
import { resolveWikiPath, slugify } from '../knowledge/wikis.ts'

const WIKI = 'default'

/** Every meeting leaves a line on the pages of its people. A page with just one may be of a name that was misheard. */
export function isKnownPerson(name: string): boolean {
  const page = readText(resolveWikiPath(WIKI, pathFor(name)))
  return page !== '' && page.match(/^- /gm)?.length !== 1
}

/** The people with a page in whose names this one occurs. */
export function peopleNamedLike(name: string): string[] {
  const folder = dirname(resolveWikiPath(WIKI, pathFor(name)))
  const files = existsSync(folder) ? readdirSync(folder) : []
  return files
    .filter((file) => file.endsWith('.md') && file.includes(slugify(name)))
    .flatMap((file) => headingOf(readText(join(folder, file))) ?? [])
}

function pathFor(name: string): string {
  return `wiki/people/${slugify(name)}.md`
}

function headingOf(page: string): string | undefined {
  return /^#[ \t]+(\S.*)$/m.exec(stripFrontmatter(page))?.[1]?.trim()
}

/** Gives a person's page the right name, or joins it to the page which has that name already. */
export async function renamePersonPage(
  from: string,
  to: string,
  rename: (text: string) => string,
): Promise<void> {
  const [oldPath, newPath] = [pathFor(from), pathFor(to)]
  const oldPage = readPage(oldPath)
  const newPage = readPage(newPath)
  if (!oldPage && !newPage) return

  const isOnePage = oldPath === newPath
  const renamed = rename(oldPage)
  const page = newPage ? withMore(newPage, isOnePage ? '' : renamed) : withHeading(renamed, to)
  writeFileAtomicSync(resolveWikiPath(WIKI, newPath), withAlias(page, from))
  // Only now: a failed write must not cost the page.
  if (oldPage && !isOnePage) await deleteWikiPage(WIKI, oldPath)
}

/** Empty when there is none; one that can't be read throws, since it must not be replaced. */
function readPage(relPath: string): string {
  const path = resolveWikiPath(WIKI, relPath)
  return existsSync(path) ? readFileSync(path, 'utf8') : ''
}

function withHeading(page: string, name: string): string {
  return page.replace(/^#[ \t].*$/m, () => `# ${name}`)
}

/** The page followed by what another one says under its heading. */
function withMore(page: string, other: string): string {
  const more = stripFrontmatter(other).trim().replace(/^#.*/, '').trim()
  return more ? `${page.trimEnd()}\n\n${more}\n` : page
}

const ALIASES = /^aliases:[ \t]*\[(.*)\][ \t]*$/m

/** The page with another name in its front matter, so that a mention of it still leads here. */
function withAlias(page: string, alias: string): string {
  const { head, front, body } = splitFrontmatter(page)
  if (!head) return `---\naliases: [${alias}]\n---\n\n${page}`
  const listed = ALIASES.exec(front)
  if (!listed) return head.replace(/---\r?\n?$/, (end) => `aliases: [${alias}]\n${end}`) + body

  const names = listed[1]!.split(',').map((name) => name.trim().replace(/^(['"])(.*)\1$/, '$2'))
  if (names.some((name) => name.toLowerCase() === alias.toLowerCase())) return page
  const all = [...names.filter((name) => name), alias].join(', ')
  return head.replace(ALIASES, () => `aliases: [${all}]`) + body
}
