import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { dirname, extname, join } from 'node:path'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { SHARED_WIKI } from '../../shared/page-place.ts'
import { escapeRe } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { invalidateWikiPage } from './page-list.ts'
import { pageMoved, pagesChanged } from './pages.ts'
import { assertWikiName, resolveWikiPath } from './wikis.ts'

/** Moves a page and the files that belong to it to the same place in another wiki. */
export async function moveWikiPage(wiki: string, relPath: string, toWiki: string): Promise<PagePlace> {
  assertWikiName(toWiki)
  if (wiki === SHARED_WIKI || toWiki === SHARED_WIKI) {
    throw new Error('Shared pages stay where they are — copy one to your wiki instead')
  }
  const from = resolveWikiPath(wiki, relPath)
  if (toWiki === wiki) return { wiki, relPath }
  const to = resolveWikiPath(toWiki, relPath)
  if (existsSync(to)) throw new Error('A page with this name already exists in that wiki.')

  const page = readFileSync(from, 'utf8')
  const assets = { from: join(dirname(from), 'assets'), to: join(dirname(to), 'assets') }
  const names = newNames(ownFiles(from, page), stemOf(from), assets.to)
  movePage(from, to, page, names)
  for (const [name, newName] of names) moveFile(join(assets.from, name), join(assets.to, newName))
  invalidateWikiPage(wiki, relPath)
  pageMoved.emit({ wiki, relPath }, { wiki: toWiki, relPath })
  pagesChanged.emit()
  return { wiki: toWiki, relPath }
}

const stemOf = (path: string) => path.replace(/^.*[/\\]|\.[^./\\]*$/g, '')

/** The files in the folder "assets" beside a page that are named after it, as in "plan.pdf" and "plan-2.png". */
function ownFiles(path: string, page: string): string[] {
  const named = new RegExp(`^${escapeRe(stemOf(path))}(?:-\\d+)?\\.[a-z\\d]+$`, 'i')
  const folder = dirname(path)
  // "plan-2.png" can also be the only picture of the page "plan-2.md".
  const isOthers = (name: string) =>
    stemOf(name) !== stemOf(path) && existsSync(join(folder, `${stemOf(name)}.md`)) && !page.includes(name)
  return filesIn(join(folder, 'assets')).filter((name) => named.test(name) && !isOthers(name))
}

function filesIn(folder: string): string[] {
  return existsSync(folder) ? readdirSync(folder) : []
}

/** Files of pages that were deleted stay, and must neither be replaced nor shown in the place of these. */
function newNames(names: string[], stem: string, folder: string): Map<string, string> {
  const present = new Set(filesIn(folder))
  const taken = new Set([...present, ...names])
  const free = (name: string) => {
    for (let number = 2; ; number++) {
      const newName = `${stem}-${number}${extname(name)}`
      if (!taken.has(newName)) {
        taken.add(newName)
        return newName
      }
    }
  }
  return new Map(names.map((name) => [name, present.has(name) ? free(name) : name]))
}

function movePage(from: string, to: string, page: string, names: Map<string, string>): void {
  const text = page.replace(/(?<=assets\/)[^\s"')\]>,]+/g, (name) => names.get(name) ?? name)
  mkdirSync(dirname(to), { recursive: true })
  if (text === page) {
    renameSync(from, to)
  } else {
    writeFileAtomicSync(to, text)
    rmSync(from)
  }
}

/** One that can't be moved stays; the page is more important. */
function moveFile(from: string, to: string): void {
  try {
    mkdirSync(dirname(to), { recursive: true })
    renameSync(from, to)
  } catch (error) {
    console.warn(`[wiki] ${from} stays behind:`, error)
  }
}
