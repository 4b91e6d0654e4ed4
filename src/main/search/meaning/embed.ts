// Vectors for whoever compares texts by their meaning: pages, questions, documents, memories. One thread serves all.

import type { SemanticStatus } from '../../../shared/contract/knowledge.ts'
import { type Embedder, startEmbedder } from './embedder.ts'
import { activeModel, type EmbedModel, type TextKind, withPrefix } from './embedding-models.ts'
import { changeStatus, getSemanticStatus, reportFailure } from './index-status.ts'

let embedder: Embedder | null = null
let phaseBeforeDownload: SemanticStatus['phase'] = 'off'
/** Ends the waits for questions. */
const hurried = new Set<(error: Error) => void>()

/** A passage also waits for the model to be fetched, which may take hours; behind a question somebody waits. */
export function embed(kind: TextKind, text: string): Promise<Float32Array> {
  const vector = vectorOf(withPrefix(activeModel(), kind, text))
  return kind === 'query' ? unlessFetching(vector) : vector
}

async function vectorOf(text: string): Promise<Float32Array> {
  embedder ??= startEmbedder(activeModel(), {
    downloading(percent) {
      for (const giveUp of hurried) giveUp(new Error('The model is still being fetched.'))
      const { phase, download = 0 } = getSemanticStatus()
      if (phase === 'error') return
      if (phase !== 'downloading') phaseBeforeDownload = phase
      changeStatus({ phase: 'downloading', download: Math.max(download, percent) })
    },
    ended(error) {
      embedder = null
      reportFailure(error)
    },
  })
  const vector = await embedder.embed(text)
  if (getSemanticStatus().phase === 'downloading') {
    changeStatus({ phase: phaseBeforeDownload, download: undefined })
  }
  return vector
}

function unlessFetching(vector: Promise<Float32Array>): Promise<Float32Array> {
  const { promise, resolve, reject } = Promise.withResolvers<Float32Array>()
  hurried.add(reject)
  vector.then(resolve, reject)
  return promise.finally(() => hurried.delete(reject))
}

export function stopEmbedding(reason: Error): void {
  embedder?.end(reason)
  embedder = null
}

export function embedAvailable(): boolean {
  const { enabled, phase } = getSemanticStatus()
  return enabled && phase !== 'error'
}

/** One vector of length 1 a text; null while there are none to be had. */
export async function embedTexts(kind: TextKind, texts: string[]): Promise<Float32Array[] | null> {
  if (texts.length === 0 || !embedAvailable()) return null
  try {
    const vectors: Float32Array[] = []
    for (const text of texts) vectors.push(await embed(kind, text))
    return vectors
  } catch {
    return null
  }
}

/** Vectors that are kept belong to the model that made them. */
export function activeEmbedModel(): Pick<EmbedModel, 'id' | 'dims' | 'mark'> {
  const { id, dims, mark } = activeModel()
  return { id, dims, mark }
}
