// Whether searches find meaning or words alone, in one wording wherever it is said.

import { useEffect, useState } from 'react'
import type { SemanticStatus } from '../../src/shared/contract/knowledge.ts'
import { ombrel } from '../ombrel.ts'

/** Null until the core has told. */
export function useSearchState(): SemanticStatus | null {
  const [status, setStatus] = useState<SemanticStatus | null>(null)
  useEffect(() => {
    const end = ombrel.wiki.onSemanticStatus(setStatus)
    // What was pushed meanwhile is newer.
    ombrel.wiki.semanticStatus().then(
      (asked) => setStatus((pushed) => pushed ?? asked),
      () => {},
    )
    return end
  }, [])
  return status
}

export function searchLine(status: SemanticStatus | null): string {
  if (!status) return 'Semantic search: checking…'
  const { phase, download, indexedFiles, totalFiles, enabled } = status
  switch (phase) {
    case 'ready':
      return 'Semantic search: ready — finds meaning, not just words'
    case 'downloading':
      return `Semantic search: Downloading model…${download === undefined ? '' : ` ${download}%`}`
    case 'indexing':
      return `Semantic search: Indexing… ${indexedFiles}/${totalFiles}`
    case 'error':
      return "Keyword search only — the meaning-aware model isn't ready yet"
    case 'off':
      return enabled ? 'Semantic search: preparing…' : 'Keyword search only — semantic search is off'
  }
}
