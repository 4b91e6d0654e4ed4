import { readFileSync } from 'node:fs'
import type { PagePlace } from '../../shared/contract/knowledge.ts'
import { resolveWikiPath } from './wikis.ts'

/**
 * The whole text of a page, as search and index read it: a letter and its mark, which Macs write as two characters, are one
 * here. The file may have it otherwise. Null when the page is gone or can't be read.
 */
export function pageText({ wiki, relPath }: PagePlace): string | null {
  return readPageText(resolveWikiPath(wiki, relPath))
}

export function readPageText(path: string): string | null {
  try {
    return readFileSync(path, 'utf8').normalize('NFC')
  } catch {
    return null
  }
}
