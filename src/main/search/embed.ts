// Vectors for whoever compares texts by their meaning: pages, questions, documents, memories. One thread serves all.

import { EMBED_BATCH, type Embedder, startEmbedder } from './embedder.ts'
import { activeModel, type TextKind, withPrefix } from './embedding-models.ts'
import { changeStatus, getSemanticStatus, reportFailure } from './index-status.ts'

let embedder: Embedder | null = null

/** At most `EMBED_BATCH` texts. */
export function embed(kind: TextKind, texts: string[]): Promise<Float32Array[]> {
  embedder ??= startEmbedder(activeModel(), {
    downloading(percent) {
      const { phase, download = 0 } = getSemanticStatus()
      if (phase !== 'error') changeStatus({ phase: 'downloading', download: Math.max(download, percent) })
    },
    ended(error) {
      embedder = null
      reportFailure(error)
    },
  })
  return embedder.embed(texts.map((text) => withPrefix(activeModel(), kind, text)))
}

export function stopEmbedding(reason: Error): void {
  embedder?.end(reason)
  embedder = null
}

export function embedAvailable(): boolean {
  const { enabled, phase } = getSemanticStatus()
  return enabled && phase !== 'error'
}

/** One vector of length 1 a text; null while there are none to be had. "query" is for what is looked for. */
export async function embedTexts(kind: TextKind, texts: string[]): Promise<Float32Array[] | null> {
  if (texts.length === 0 || !embedAvailable()) return null
  try {
    const vectors: Float32Array[] = []
    for (let at = 0; at < texts.length; at += EMBED_BATCH) {
      vectors.push(...(await embed(kind, texts.slice(at, at + EMBED_BATCH))))
    }
    return vectors
  } catch {
    return null
  }
}

/** Vectors that are kept belong to the model that made them. */
export function activeEmbedModel(): { id: string; dims: number } {
  const { id, dims } = activeModel()
  return { id, dims }
}
