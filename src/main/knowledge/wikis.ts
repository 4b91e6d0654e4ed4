// Lists and creates wikis, and finds the files of their pages. The user's knowledge consists of several wikis; each is
// a folder of Markdown pages and has the name of that folder.

import { existsSync, mkdirSync, statSync } from 'node:fs'
import { resolve, sep } from 'node:path'
import {
  COMMON_WIKI,
  isWikiName,
  SHARED_WIKI,
  spaceName,
  wikiCalled,
} from '../../shared/knowledge/page-place.ts'
import { excerpt, NO_LETTERS, withoutSigns } from '../../shared/text.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { foldersIn } from '../foundation/read-folder.ts'
import { readSetting } from '../foundation/settings.ts'

export async function listWikiNames(): Promise<string[]> {
  return foldersIn(dataPath('wiki')).sort()
}

/** Returns the wiki to which new pages from captures go. */
export function captureWiki(): string {
  const wiki = readSetting('knowledgeWiki')
  const isThere =
    isWikiName(wiki) && statSync(dataPath('wiki', wiki), { throwIfNoEntry: false })?.isDirectory()
  return isThere ? wiki : COMMON_WIKI
}

/** Creates a wiki and returns its name, which is a simplified form of `wanted`. */
export async function createWiki(wanted: string): Promise<string> {
  const name = cleanWikiName(wikiCalled(wanted))
  if (!name) throw new ErrorForUser({ en: 'Wiki name cannot be empty', zh: '空间需要一个名称' })
  if (name === SHARED_WIKI) {
    throw new ErrorForUser({
      en: `"${name}" is where pages shared with you live — pick another name`,
      zh: `「${name}」留给别人分享给你的页面——请换个名称`,
    })
  }
  if (existsSync(dataPath('wiki', name))) {
    throw new ErrorForUser({
      en: `A wiki named "${spaceName(name, 'en')}" already exists`,
      zh: `已经有名为「${spaceName(name, 'zh')}」的空间`,
    })
  }
  mkdirSync(dataPath('wiki', name, 'wiki'), { recursive: true })
  mkdirSync(dataPath('wiki', name, 'raw', 'doc'), { recursive: true })
  return name
}

function cleanWikiName(wanted: string): string {
  return withoutSigns(wanted.trim().normalize('NFKC'))
    .replace(/[\s-]+/g, '-')
    .toLowerCase()
    .slice(0, 24)
    .replace(/^-|-$/g, '')
}

export function assertWikiName(name: string): void {
  if (!isWikiName(name)) throw new Error('Invalid wiki name')
}

/** Returns the path of a page's file. Throws when `relPath` is not a page in that wiki. */
export function resolveWikiPath(wiki: string, relPath: string): string {
  if (!/\.md$/i.test(relPath)) throw new Error('Only .md pages can be accessed')
  return pathInWiki(wiki, relPath)
}

/** Returns the path of any file in a wiki. Throws when `relPath` leads out of the wiki. */
export function pathInWiki(wiki: string, relPath: string): string {
  assertWikiName(wiki)
  const folder = dataPath('wiki', wiki)
  const path = resolve(folder, relPath)
  const isInside = path.startsWith(folder + sep) && !relPath.split(/[/\\]/).includes('..')
  if (!isInside || relPath.includes('\0')) throw new Error('Path escapes the wiki directory')
  return path
}

/** Signs that are written out in file names, so that "C", "C++" and "C#" get different ones. */
const SIGNS: Record<string, string> = { '+': '-plus', '#': '-sharp' }

/** Turns a title into a file name, without the ending. */
export function slugify(title: string): string {
  const plain = title.normalize('NFKC').toLowerCase()
  const words = plain.replace(/(?<=[\p{L}\p{N}][+#]{0,3})[+#](?![\p{L}\p{N}])/gu, (sign) => SIGNS[sign]!)
  return fileName(words.replace(NO_LETTERS, '-')) || `doc-${Date.now()}`
}

/**
 * Returns the file name that earlier versions made of a title. They left out signs such as "+", and marks on letters,
 * which are vowels in many scripts.
 */
export function earlierSlug(title: string): string {
  const plain = title.normalize('NFKC').toLowerCase()
  return fileName(plain.replace(/[^\p{L}\p{N}]+/gu, '-'))
}

function fileName(words: string): string {
  return excerpt(words.replace(/^-/, ''), 0, 60).replace(/-$/, '')
}
