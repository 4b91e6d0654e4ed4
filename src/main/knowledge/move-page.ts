import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { basename, dirname, extname, join } from 'node:path'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { SHARED_WIKI } from '../../shared/knowledge/page-place.ts'
import { escapeRe } from '../../shared/text.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { readText, readToChange } from '../foundation/read-text.ts'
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
  const own = ownFiles(from, page)
  const names = newNames([...own.keys()], stemOf(from), assets.to)
  movePage(from, to, page, names)
  for (const [name, newName] of names) {
    bringFile(join(assets.from, name), join(assets.to, newName), own.get(name)!)
  }
  invalidateWikiPage(wiki, relPath)
  pageMoved.emit({ wiki, relPath }, { wiki: toWiki, relPath })
  pagesChanged.emit()
  return { wiki: toWiki, relPath }
}

const stemOf = (path: string) => path.replace(/^.*[/\\]|\.[^./\\]*$/g, '')

/**
 * The files in the folder "assets" that belong to a page, and whether they stay for others too. Pages with the same title have
 * numbers in their names, and so have the pictures of one page: only the texts tell whose "plan-2.png" is. Other programs
 * name pictures in their own way, and any page may show those.
 */
function ownFiles(path: string, page: string): Map<string, 'moves' | 'stays too'> {
  const folder = dirname(path)
  const family = `^${escapeRe(stemOf(path).replace(/-\d+$/, ''))}(?:-\\d+)*\\.`
  const [isPage, isFile] = ['md$', '[a-z\\d]+$'].map((ending) => new RegExp(family + ending, 'i'))
  const others = readdirSync(folder).filter((name) => isPage!.test(name) && name !== basename(path))
  const texts = others.map((name) => readText(join(folder, name)))
  const isNamedAfter = (name: string, stem: string) => name.toLowerCase().startsWith(`${stem.toLowerCase()}.`)
  const own = new Map<string, 'moves' | 'stays too'>()
  for (const name of filesIn(join(folder, 'assets'))) {
    const isShownIn = (text: string) => writtenAs(name).some((written) => text.includes(`assets/${written}`))
    const staysToo = !isFile!.test(name) || texts.some(isShownIn)
    // One that no page shows goes with the page that has its name.
    const isOwn = isShownIn(page) || (!staysToo && isNamedAfter(name, stemOf(path)))
    if (isOwn) own.set(name, staysToo ? 'stays too' : 'moves')
  }
  return own
}

/** In a link a space may stand as "%20", and "é" as one character where the file's name has two. */
const writtenAs = (name: string) => [name, name.normalize('NFC')].flatMap((one) => [one, encodeURI(one)])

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
  const changed = [...names].filter(([name, newName]) => name !== newName)
  const written = new Map(
    changed.flatMap(([name, newName]) => writtenAs(name).map((one) => [one, newName.replaceAll(' ', '%20')])),
  )
  const any = new RegExp(`(?<=assets/)(?:${[...written.keys()].map(escapeRe).join('|') || '(?!)'})`, 'g')
  const renamed = (text: string) => text.replace(any, (name) => written.get(name)!)
  const text = renamed(page) === page ? page : renamed(readToChange(from))
  mkdirSync(dirname(to), { recursive: true })
  if (text === page) {
    renameSync(from, to)
  } else {
    writeFileAtomicSync(to, text)
    rmSync(from)
  }
}

/** One that can't be moved stays; the page is more important. */
function bringFile(from: string, to: string, how: 'moves' | 'stays too'): void {
  try {
    mkdirSync(dirname(to), { recursive: true })
    if (how === 'moves') renameSync(from, to)
    else copyFileSync(from, to)
  } catch (error) {
    console.warn(`[wiki] ${from} stays behind:`, error)
  }
}
