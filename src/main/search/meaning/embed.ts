// Returns vectors for texts that are compared by their meaning: pages, questions, documents and memories. One thread makes all
// of them.

import type { SemanticStatus } from '../../../shared/contract/wiki.ts'
import { type Embedder, startEmbedder } from './embedder.ts'
import { activeModel, type EmbedModel, type TextKind, withPrefix } from './embedding-models.ts'
import { changeStatus, getSemanticStatus, reportFailure } from './index-status.ts'

let embedder: Embedder | null = null
let phaseBeforeDownload: SemanticStatus['phase'] = 'off'
/** Functions that reject the questions which still wait for their vectors. */
const waitingQuestions = new Set<(error: Error) => void>()

/**
 * Returns the vector of a text. A question fails while the model is being downloaded, since somebody waits for the answer. A
 * passage waits for the download, even for hours.
 */
export function embed(kind: TextKind, text: string): Promise<Float32Array> {
  const vector = vectorOf(withPrefix(activeModel(), kind, text))
  return kind === 'query' ? unlessDownloading(vector) : vector
}

async function vectorOf(text: string): Promise<Float32Array> {
  embedder ??= startEmbedder(activeModel(), {
    downloading(percent) {
      for (const giveUp of waitingQuestions) giveUp(new Error('The model is still being fetched.'))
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

function unlessDownloading(vector: Promise<Float32Array>): Promise<Float32Array> {
  const { promise, resolve, reject } = Promise.withResolvers<Float32Array>()
  waitingQuestions.add(reject)
  vector.then(resolve, reject)
  return promise.finally(() => waitingQuestions.delete(reject))
}

export function stopEmbedding(reason: Error): void {
  embedder?.end(reason)
  embedder = null
}

export function embedAvailable(): boolean {
  const { enabled, phase } = getSemanticStatus()
  return enabled && phase !== 'error'
}

/** Returns a vector of length 1 for each text, or null while vectors can't be made. */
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

/** Says which model makes the vectors. Stored vectors can only be compared with vectors of the same model. */
export function activeEmbedModel(): Pick<EmbedModel, 'id' | 'dims' | 'mark'> {
  const { id, dims, mark } = activeModel()
  return { id, dims, mark }
}
