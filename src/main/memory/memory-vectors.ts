// Computes a vector for each memory, so that memories can be found by meaning. This happens in the background after
// memories have changed, so saving never waits for it. Without an embedding model there are no new vectors.

import { createHash } from 'node:crypto'
import type { MemoryEntry } from '../../shared/contract/bot-memory.ts'
import { isRecord, parsedJson, record } from '../../shared/untrusted.ts'
import { writeFileInBackground } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { readText } from '../foundation/read-text.ts'
import { activeEmbedModel, embedAvailable, embedTexts } from '../search/meaning/embed.ts'
import { loadMemories } from './memories.ts'

interface MemoryVector {
  /** The hash of the text from which the vector was made. */
  hash: string
  vector: Float32Array
  /** The vector as JSON, kept because turning it into text takes long and most vectors don't change. */
  json?: string
}

const fileOf = () => dataPath('memory', '.vectors.json')

let loaded: { path: string; vectors: Promise<Map<string, MemoryVector>> } | null = null

/** By the name of the memory. */
export type MemoryVectors = ReadonlyMap<string, Pick<MemoryVector, 'vector'>>

/** Some vectors may still be missing, or belong to an earlier text. */
export function memoryVectors(): Promise<MemoryVectors> {
  return load()
}

function load(): Promise<Map<string, MemoryVector>> {
  const path = fileOf()
  if (loaded?.path !== path) loaded = { path, vectors: storedVectors(path) }
  return loaded.vectors
}

/**
 * Returns no vectors when the file has those of another model, since they can't be compared. Each vector has its own line and is
 * read by itself, since reading thousands at once would block the core. Earlier versions of Ombrel wrote everything in one line.
 */
async function storedVectors(path: string): Promise<Map<string, MemoryVector>> {
  const { mark, dims } = activeEmbedModel()
  const vectors = new Map<string, MemoryVector>()
  const [first = '', ...lines] = readText(path).trim().split('\n')
  const stored = record(parsedJson(lines.length > 0 ? `${first}}}` : first))
  if (stored.model !== mark || stored.dims !== dims) return vectors
  const add = (items: unknown) => {
    for (const [name, item] of Object.entries(record(items))) {
      if (!isRecord(item) || !Array.isArray(item.vec) || item.vec.length !== dims) continue
      vectors.set(name, { hash: String(item.hash), vector: Float32Array.from(item.vec) })
    }
  }
  add(stored.items)
  const giveWay = givingWay()
  for (const line of lines) {
    add(parsedJson(`{${line.replace(/,$/, '')}}`))
    await giveWay()
  }
  return vectors
}

const BODY_CHARS = 300

type Described = Pick<MemoryEntry, 'name' | 'description' | 'aliases' | 'body'>

/** Returns the text from which the vector of a memory is made. */
export function memoryText({ name, description, aliases = [], body }: Described): string {
  const others = aliases.length > 0 ? ` (${aliases.join(', ')})` : ''
  return `${name.replaceAll('-', ' ')}${others}: ${description}${body && `\n${body.slice(0, BODY_CHARS)}`}`
}

const hashOf = (text: string) => createHash('sha1').update(text).digest('hex').slice(0, 16)

const QUIET_MS = 1500

let nextPass: NodeJS.Timeout | undefined
let isRunning = false
let isWanted = false

/** Updates the vectors a little later, so that many changes in a row need only one pass. */
export function scheduleVectorUpdate(): void {
  isWanted = true
  clearTimeout(nextPass)
  nextPass = setTimeout(runPass, QUIET_MS).unref()
}

async function runPass(): Promise<void> {
  // A pass may wait for hours until the model has been downloaded. When it ends, it checks whether another one is
  // needed.
  if (isRunning) return
  isRunning = true
  isWanted = false
  const isDone = await updateVectors().catch(() => false)
  isRunning = false
  // Without a model, another pass would fail as well. The next change of a memory tries again.
  if (isDone && isWanted) scheduleVectorUpdate()
}

/** Vectors are stored after each portion, so that little work is lost when the user quits in the middle. */
const PORTION = 100

/** Returns false when there is no model that could make vectors. Those of deleted memories are removed all the same. */
async function updateVectors(): Promise<boolean> {
  const vectors = await load()
  const texts = new Map((await loadMemories()).map((entry) => [entry.name, memoryText(entry)]))
  const gone = [...vectors.keys()].filter((name) => !texts.has(name))
  for (const name of gone) vectors.delete(name)
  if (gone.length > 0) await store(vectors)
  if (!embedAvailable()) return false
  const due = [...texts]
    .map(([name, text]) => ({ name, text, hash: hashOf(text) }))
    .filter(({ name, hash }) => vectors.get(name)?.hash !== hash)

  for (let at = 0; at < due.length; at += PORTION) {
    const portion = due.slice(at, at + PORTION)
    const made = await embedTexts(
      'passage',
      portion.map(({ text }) => text),
    )
    if (!made) return false
    for (const [place, { name, hash }] of portion.entries()) vectors.set(name, { hash, vector: made[place]! })
    await store(vectors)
  }
  return true
}

async function store(vectors: Map<string, MemoryVector>): Promise<void> {
  const giveWay = givingWay()
  const { mark, dims } = activeEmbedModel()
  const parts = [Buffer.from(`{"model":${JSON.stringify(mark)},"dims":${dims},"items":{\n`)]
  for (const [name, item] of vectors) {
    item.json ??= JSON.stringify({ hash: item.hash, vec: Array.from(item.vector, rounded) })
    parts.push(Buffer.from(`${parts.length > 1 ? ',\n' : ''}${JSON.stringify(name)}:${item.json}`))
    await giveWay()
  }
  await writeFileInBackground(fileOf(), [...parts, Buffer.from('\n}}')])
}

/** Six digits are enough: more make no difference when vectors are compared. */
const rounded = (value: number) => Math.round(value * 1e6) / 1e6
