import {
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
} from 'node:fs'
import { basename, dirname, extname, join } from 'node:path'
import type { PagePlace } from '../../shared/contract/wiki.ts'
import { SHARED_WIKI } from '../../shared/knowledge/page-place.ts'
import { errMsg, escapeRe } from '../../shared/text.ts'
import { flush, flushSoon, writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { freeFileName, writtenAs } from '../foundation/file-name.ts'
import { readText, readToChange } from '../foundation/read-text.ts'
import { isRefusedWrite, notSaved } from '../foundation/system-errors.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { invalidateWikiPage, pageMoved } from './page-list.ts'
import { pagesChanged } from './pages.ts'
import { assertWikiName, resolveWikiPath } from './wikis.ts'

const { COPYFILE_EXCL, COPYFILE_FICLONE } = constants

/** Moves a page, with the files that belong to it, to the same path in another wiki. */
export async function moveWikiPage(wiki: string, relPath: string, toWiki: string): Promise<PagePlace> {
  assertWikiName(toWiki)
  if (wiki === SHARED_WIKI || toWiki === SHARED_WIKI) {
    throw new ErrorForUser({
      en: 'Shared pages stay where they are — copy one to your wiki instead',
      zh: '别人分享的页面不能移动——可以复制到你的空间',
    })
  }
  const from = resolveWikiPath(wiki, relPath)
  if (toWiki === wiki) return { wiki, relPath }
  const to = resolveWikiPath(toWiki, relPath)
  if (existsSync(to)) {
    throw new ErrorForUser({
      en: 'A page with this name already exists in that wiki.',
      zh: '那个空间里已经有同名的页面。',
    })
  }

  const page = readFileSync(from, 'utf8')
  const assets = { from: join(dirname(from), 'assets'), to: join(dirname(to), 'assets') }
  const own = ownFiles(from, page)
  const names = new Map<string, string>()
  try {
    copyFiles([...own.keys()], assets.from, assets.to, stemOf(from), names)
    movePage(from, to, page, names)
  } catch (error) {
    for (const copy of names.values()) rmSync(join(assets.to, copy))
    throw error
  }
  invalidateWikiPage(wiki, relPath)
  pageMoved.emit({ wiki, relPath }, { wiki: toWiki, relPath })
  pagesChanged.emit()
  for (const [name, copy] of names) {
    if (own.get(name) !== 'moves') continue
    // Otherwise, a power cut could leave neither.
    await flush(join(assets.to, copy))
    tryOrLog(`[wiki] ${name} stays behind`, () => rmSync(join(assets.from, name)))
  }
  return { wiki: toWiki, relPath }
}

const stemOf = (path: string) => path.replace(/^.*[/\\]|\.[^./\\]*$/g, '')

/**
 * Returns the files in the folder "assets" that belong to a page, and whether other pages need them too. The name alone
 * doesn't tell: "plan-2.png" can be the second picture of "plan.md" or the first of "plan-2.md". So the texts of these
 * pages are searched for it. Files that other programs have named can be used by any page.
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
    // A file that no page shows belongs to the page with the same name.
    const isOwn = isShownIn(page) || (!staysToo && isNamedAfter(name, stemOf(path)))
    if (isOwn) own.set(name, staysToo ? 'stays too' : 'moves')
  }
  return own
}

function filesIn(folder: string): string[] {
  return existsSync(folder) ? readdirSync(folder) : []
}

/**
 * Copies files and notes the name of each copy in `copies`, by the name of the file. The new folder may still have files
 * of deleted pages with the same names, which must not be overwritten. A file that can't be read is left out, but on a
 * full disk the page stays where its files are.
 */
function copyFiles(
  names: string[],
  from: string,
  to: string,
  stem: string,
  copies: Map<string, string>,
): void {
  if (names.length > 0) mkdirSync(to, { recursive: true })
  const copy = (name: string, newName: string) => {
    try {
      copyFileSync(join(from, name), join(to, newName), COPYFILE_EXCL | COPYFILE_FICLONE)
      copies.set(name, newName)
    } catch (error) {
      if (isRefusedWrite(error)) throw notSaved(join(to, newName), error)
      console.warn(`[wiki] ${name} stays behind: ${errMsg(error)}`)
    }
  }
  // First those that keep their names, so that no other file gets one of these.
  const clashing = names.filter((name) => existsSync(join(to, name)) || void copy(name, name))
  for (const name of clashing) copy(name, freeFileName(to, stem, extname(name)))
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
    flushSoon(to)
  } else {
    writeFileAtomicSync(to, text)
    rmSync(from)
    flushSoon(dirname(from))
  }
}
