// The models that turn texts into vectors. Ombrel begins with the small model. The first start after the large one was
// downloaded and has worked once on this machine changes to that.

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
  /** Which vector stands for a text, where the hub doesn't say: that of its first token, or the mean of all. */
  pooling: Pooling
  /** Tells kept vectors from those that were made by another model or in another way. */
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
  // Earlier versions of Ombrel took the mean of all.
  mark: 'bge-m3-first',
  hasPrefixes: false,
}

/** All accounts of the machine share the models. */
export function modelsFolder(): string {
  return dataPath('models')
}

/** Exists once the large model has shown that it works. */
export function bgeMarker(): string {
  return dataPath('models', 'bge-m3.ready')
}

let active: EmbedModel | null = null

/** Stays the same while Ombrel runs: vectors of two models can't be compared. */
export function activeModel(): EmbedModel {
  active ??= existsSync(bgeMarker()) ? MODEL_BGE : MODEL_E5
  return active
}

export type TextKind = 'query' | 'passage'

export function withPrefix(model: EmbedModel, kind: TextKind, text: string): string {
  return model.hasPrefixes ? `${kind}: ${text}` : text
}
