// The models that turn texts into vectors. Ombrel begins with the small one. When the large one has been downloaded and has
// worked once on this computer, the next start uses that.

import { existsSync } from 'node:fs'
import { dataPath } from '../../foundation/data-folder.ts'

export type Pooling = 'first' | 'mean'

export interface EmbedModel {
  id: 'e5' | 'bge-m3'
  /** The name of the model on the hub from which it is downloaded. */
  repository: string
  /** How many numbers a vector has. */
  dims: number
  databaseFile: string
  /** The vector of a text is either that of its first token or the mean of all tokens. Used when the hub doesn't say which. */
  pooling: Pooling
  /** Changes when the model makes other vectors than before, so that the stored ones are made again. */
  mark: string
  /** Whether the model was trained with "query: " before questions and "passage: " before the texts that answer them. */
  hasPrefixes: boolean
}

export const MODEL_E5: EmbedModel = {
  id: 'e5',
  repository: 'Xenova/multilingual-e5-small',
  dims: 384,
  databaseFile: 'knowledge.db',
  pooling: 'mean',
  mark: 'e5',
  hasPrefixes: true,
}

export const MODEL_BGE: EmbedModel = {
  id: 'bge-m3',
  repository: 'Xenova/bge-m3',
  dims: 1024,
  databaseFile: 'knowledge-bge-m3.db',
  pooling: 'first',
  mark: 'bge-m3-first',
  hasPrefixes: false,
}

/** Returns the folder of the models, which all accounts on this computer share. */
export function modelsFolder(): string {
  return dataPath('models')
}

/** Returns the path of a file that exists once the large model has worked on this computer. */
export function bgeMarker(): string {
  return dataPath('models', 'bge-m3.ready')
}

let active: EmbedModel | null = null

/** Returns the model in use, which stays the same while Ombrel runs, since vectors of two models can't be compared. */
export function activeModel(): EmbedModel {
  active ??= existsSync(bgeMarker()) ? MODEL_BGE : MODEL_E5
  return active
}

export type TextKind = 'query' | 'passage'

export function withPrefix(model: EmbedModel, kind: TextKind, text: string): string {
  return model.hasPrefixes ? `${kind}: ${text}` : text
}
