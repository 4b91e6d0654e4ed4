// Reads the pictures of wiki pages, and opens the original files from which pages were made.

import { existsSync, readFileSync, statSync } from 'node:fs'
import { basename } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import { extOf, IMAGE_TYPES, isOpenable } from '../../shared/documents.ts'
import { decoded } from '../../shared/link-parts.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { filesBelow } from '../foundation/read-folder.ts'
import { pathInWiki } from './wikis.ts'

export const IMAGE_MAX_BYTES = 25 * 1024 * 1024

/** Returns a picture as a data URL. */
export async function readWikiAsset(wiki: string, relPath: string): Promise<string> {
  if (!relPath) throw new Error('No asset path given')
  const type = IMAGE_TYPES.get(extOf(relPath))
  if (!type) throw new Error('Only images can be loaded from the wiki')
  const path = fileInWiki(wiki, relPath)
  if (statSync(path).size > IMAGE_MAX_BYTES) throw new Error('Image too large to display')
  return `data:${type};base64,${readFileSync(path, 'base64')}`
}

/** Opens a file in the application that the system uses for it. */
export async function openWikiFile(wiki: string, relPath: string): Promise<void> {
  const problem = await desktop.open.path(wikiFileToOpen(wiki, relPath))
  if (problem) throw new Error(problem)
}

function wikiFileToOpen(wiki: string, relPath: string): string {
  if (!relPath) throw new Error('No file path given')
  if (!isOpenable(relPath)) {
    throw new ErrorForUser({
      en: "This file type can't be opened from Knowledge",
      zh: '知识库里打不开这种文件',
    })
  }
  const path = fileInWiki(wiki, relPath)
  if (!existsSync(path))
    throw new ErrorForUser({ en: "The original file isn't here any more", zh: '原文件已经不在了' })
  return path
}

/**
 * Finds the file that a page refers to. The page may write a space as "%20", and Macs store "é" as two characters in
 * the names of files.
 */
function fileInWiki(wiki: string, relPath: string): string {
  for (const written of [relPath, decoded(relPath)]) {
    for (const form of [written, written.normalize('NFD')]) {
      const path = pathInWiki(wiki, form)
      if (existsSync(path)) return path
    }
  }
  return fileNamed(wiki, decoded(relPath).replace(/^.*\//, '')) ?? pathInWiki(wiki, relPath)
}

/** Other applications name a picture without its folder, so it can be anywhere in the wiki. */
function fileNamed(wiki: string, name: string): string | null {
  if (!IMAGE_TYPES.has(extOf(name))) return null
  const wanted = name.normalize('NFC')
  const isWanted = (path: string) => basename(path).normalize('NFC') === wanted
  return [...filesBelow(dataPath('wiki', wiki))].find(isWanted) ?? null
}
