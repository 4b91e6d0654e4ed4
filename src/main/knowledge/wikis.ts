// The user's knowledge is a set of wikis: each is a folder of Markdown pages, named by the folder.

import { existsSync, mkdirSync } from 'node:fs'
import { resolve, sep } from 'node:path'
import { isWikiName, SHARED_WIKI } from '../../shared/knowledge/page-place.ts'
import { excerpt, NO_LETTERS, withoutSigns } from '../../shared/text.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { foldersIn } from '../foundation/read-folder.ts'

export async function listWikiNames(): Promise<string[]> {
  return foldersIn(dataPath('wiki')).sort()
}

/** Makes a wiki and answers the name that it got. */
export async function createWiki(wanted: string): Promise<string> {
  const name = cleanWikiName(wanted)
  if (!name) throw new Error('Wiki name cannot be empty')
  if (name === SHARED_WIKI)
    throw new Error(`"${name}" is where pages shared with you live — pick another name`)
  if (existsSync(dataPath('wiki', name))) throw new Error(`A wiki named "${name}" already exists`)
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

/** The file of a page. Throws when the path is no page of that wiki. */
export function resolveWikiPath(wiki: string, relPath: string): string {
  if (!/\.md$/i.test(relPath)) throw new Error('Only .md pages can be accessed')
  return pathInWiki(wiki, relPath)
}

/** A page or a file beside one. Throws when the path leads out of the wiki. */
export function pathInWiki(wiki: string, relPath: string): string {
  assertWikiName(wiki)
  const folder = dataPath('wiki', wiki)
  const path = resolve(folder, relPath)
  const isInside = path.startsWith(folder + sep) && !relPath.split(/[/\\]/).includes('..')
  if (!isInside || relPath.includes('\0')) throw new Error('Path escapes the wiki directory')
  return path
}

/** "C", "C++" and "C#" are three things. */
const SIGNS: Record<string, string> = { '+': '-plus', '#': '-sharp' }

/** A file name without its ending, made of a title. */
export function slugify(title: string): string {
  const plain = title.normalize('NFKC').toLowerCase()
  const words = plain.replace(/(?<=[\p{L}\p{N}][+#]{0,3})[+#](?![\p{L}\p{N}])/gu, (sign) => SIGNS[sign]!)
  return fileName(words.replace(NO_LETTERS, '-')) || `doc-${Date.now()}`
}

/** How earlier versions named the file: without the marks on letters, which are the vowels of many scripts, and signs. */
export function earlierSlug(title: string): string {
  const plain = title.normalize('NFKC').toLowerCase()
  return fileName(plain.replace(/[^\p{L}\p{N}]+/gu, '-'))
}

function fileName(words: string): string {
  return excerpt(words.replace(/^-/, ''), 0, 60).replace(/-$/, '')
}
