// Which pages there are. Every listing reads the folders anew, since other programs write pages too.

import { closeSync, openSync, readdirSync, readSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { CAPTURE_VIAS } from '../../shared/capture-vias.ts'
import type { WikiPageMeta } from '../../shared/contract/knowledge.ts'
import { splitFrontmatter, tagsIn, unquoteYaml } from '../../shared/front-matter.ts'
import { mainHeading } from '../../shared/prose.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { foldersIn } from './wikis.ts'

/** Written by the local service for itself. */
const INTERNAL = ['wiki/index.md', 'wiki/log.md']

/** Every page of every wiki, the latest change first. */
export async function listWikiPages(): Promise<WikiPageMeta[]> {
  const pages: WikiPageMeta[] = []
  const giveWay = givingWay()
  for (const wiki of foldersIn(dataPath('wiki'))) {
    const sections = ['wiki', ...foldersIn(dataPath('wiki', wiki, 'raw')).map((type) => `raw/${type}`)]
    for (const section of sections) {
      for (const relPath of pagesIn(dataPath('wiki', wiki), section)) {
        const mtime = changedAt(dataPath('wiki', wiki, relPath))
        if (mtime !== null) pages.push({ wiki, section, relPath, mtime, ...readHead(wiki, relPath) })
        await giveWay()
      }
    }
  }
  return pages.sort((one, other) => other.mtime - one.mtime)
}

/** The paths of the pages in a folder of a wiki and in all folders below it. */
function* pagesIn(wikiFolder: string, folder: string): Generator<string> {
  for (const entry of entriesOf(join(wikiFolder, folder))) {
    const relPath = `${folder}/${entry.name}`
    if (entry.name.startsWith('.')) continue
    if (entry.isDirectory()) yield* pagesIn(wikiFolder, relPath)
    else if (entry.isFile() && /\.md$/i.test(entry.name) && !INTERNAL.includes(relPath)) yield relPath
  }
}

function entriesOf(folder: string) {
  try {
    return readdirSync(folder, { withFileTypes: true })
  } catch {
    return []
  }
}

function changedAt(path: string): number | null {
  try {
    return Math.round(statSync(path).mtimeMs)
  } catch {
    return null
  }
}

type Head = Pick<WikiPageMeta, 'title' | 'source' | 'via' | 'tags'>

/** What the beginning of a page tells about it. */
function readHead(wiki: string, relPath: string): Head {
  const { front, body } = splitFrontmatter(beginningOf(dataPath('wiki', wiki, relPath)))
  // A page that was just made has a title, and nothing written under it yet.
  const title = mainHeading(body)?.text ?? fieldOf(front, 'title')
  const head: Head = { title: title || relPath.replace(/^.*\/|\.md$/gi, '') }
  const source = fieldOf(front, 'source')
  if (source) head.source = source
  const via = CAPTURE_VIAS.find((known) => known === fieldOf(front, 'via'))
  if (via) head.via = via
  const tags = tagsIn(front)
  if (tags.length > 0) head.tags = tags
  return head
}

const HEAD_BYTES = 8192
const buffer = Buffer.allocUnsafe(HEAD_BYTES)

/** Empty when the file can't be read. */
function beginningOf(path: string): string {
  try {
    const file = openSync(path, 'r')
    try {
      return buffer.toString('utf8', 0, readSync(file, buffer, 0, HEAD_BYTES, 0))
    } finally {
      closeSync(file)
    }
  } catch {
    return ''
  }
}

function fieldOf(front: string, key: string): string {
  return unquoteYaml(new RegExp(`^${key}:(.*)$`, 'm').exec(front)?.[1] ?? '')
}
