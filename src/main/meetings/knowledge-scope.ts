// The part of the user's knowledge in which Ombrel looks for answers to questions during a meeting.

import { join } from 'node:path'
import type { KnowledgeScope } from '../../shared/contract/meetings.ts'
import { record } from '../../shared/untrusted.ts'
import { type StateFile, stateFile } from '../foundation/state-file.ts'
import { cleanScope } from '../search/search-scope.ts'
import { existingFolder, folderForId } from './meeting-folders.ts'

/** Returns null when all of the user's knowledge is searched. */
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
