// The slice of the user's knowledge that questions asked in a meeting are searched in.

import { join } from 'node:path'
import type { KnowledgeScope } from '../../shared/contract/meetings.ts'
import { list, record, text, trimmed } from '../../shared/untrusted.ts'
import { type StateFile, stateFile } from '../foundation/state-file.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

const MAX_TAGS = 12
const MAX_PAGES = 24

/** Null when all of the user's knowledge is searched. */
export function getKnowledgeScope(id: string): KnowledgeScope | null {
  const scope = fileIn(folderForId(id)).read()
  return Object.keys(scope).length > 0 ? scope : null
}

export function setKnowledgeScope(id: string, scope: unknown): void {
  fileIn(existingFolder(id)).write(cleanScope(record(scope)))
}

function fileIn(folder: string): StateFile<KnowledgeScope> {
  return stateFile(() => join(folder, 'knowledge-scope.json'), cleanScope)
}

/** Leaves out what doesn't narrow the search. */
function cleanScope(scope: Record<string, unknown>): KnowledgeScope {
  const wiki = trimmed(scope.wiki)
  const tags = list(scope.tags)
    .map((tag) => text(tag).trim())
    .filter((tag) => tag)
    .slice(0, MAX_TAGS)
  const pages = cleanPages(scope.pages)
  return { ...(wiki && { wiki }), ...(tags.length > 0 && { tags }), ...(pages.length > 0 && { pages }) }
}

function cleanPages(pages: unknown): { wiki: string; relPath: string }[] {
  const distinct = new Map<string, { wiki: string; relPath: string }>()
  for (const page of list(pages).map(record)) {
    const [wiki, relPath] = [trimmed(page.wiki), trimmed(page.relPath)]
    if (wiki && relPath && distinct.size < MAX_PAGES) distinct.set(`${wiki}/${relPath}`, { wiki, relPath })
  }
  return [...distinct.values()]
}
