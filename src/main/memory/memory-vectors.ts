// Vectors of the memories, so that they are found by what they mean. A pass in the background follows the changes: nobody
// who saves a memory waits for it, and without a model there are just no new vectors.

import { createHash } from 'node:crypto'
import type { MemoryEntry } from '../../shared/contract/memory.ts'
import { isRecord, record } from '../../shared/untrusted.ts'
import { writeFileAtomicSync } from '../foundation/atomic-write.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { givingWay } from '../foundation/give-way.ts'
import { readJson } from '../foundation/read-text.ts'
import { activeEmbedModel, embedAvailable, embedTexts } from '../search/meaning/embed.ts'
import { loadMemories } from './memories.ts'

interface MemoryVector {
  /** Of the text that it was made from. */
  hash: string
  vector: Float32Array
  /** As the file has it: writing numbers takes long, and few of them change. */
  written?: string
}

const fileOf = () => dataPath('memory', '.vectors.json')

let loaded: { path: string; vectors: Map<string, MemoryVector> } | null = null

/** By the name of the memory. One may still be missing, or be of an earlier text. */
export function memoryVectors(): ReadonlyMap<string, Pick<MemoryVector, 'vector'>> {
  return load()
}

function load(): Map<string, MemoryVector> {
  const path = fileOf()
  if (loaded?.path !== path) loaded = { path, vectors: storedVectors(path) }
  return loaded.vectors
}

/** Vectors of another model can't be compared with those of this one. */
function storedVectors(path: string): Map<string, MemoryVector> {
  const { mark, dims } = activeEmbedModel()
  const stored = record(readJson(path))
  const vectors = new Map<string, MemoryVector>()
  if (stored.model !== mark || stored.dims !== dims) return vectors
  for (const [name, item] of Object.entries(record(stored.items))) {
    if (!isRecord(item) || !Array.isArray(item.vec) || item.vec.length !== dims) continue
    vectors.set(name, { hash: String(item.hash), vector: Float32Array.from(item.vec) })
  }
  return vectors
}

const BODY_CHARS = 300

type Told = Pick<MemoryEntry, 'name' | 'description' | 'aliases' | 'body'>

/** What of a memory says what it is about. */
export function memoryText({ name, description, aliases = [], body }: Told): string {
  const others = aliases.length > 0 ? ` (${aliases.join(', ')})` : ''
  return `${name.replaceAll('-', ' ')}${others}: ${description}${body && `\n${body.slice(0, BODY_CHARS)}`}`
}

const hashOf = (text: string) => createHash('sha1').update(text).digest('hex').slice(0, 16)

const QUIET_MS = 1500

let nextPass: NodeJS.Timeout | undefined
let isRunning = false
let isWanted = false

/** For whoever changes memories: many changes in a row make one pass. */
export function scheduleVectorUpdate(): void {
  isWanted = true
  clearTimeout(nextPass)
  nextPass = setTimeout(runPass, QUIET_MS).unref()
}

async function runPass(): Promise<void> {
  // A pass may wait for hours until the model is fetched; it looks at the end whether it is wanted again.
  if (isRunning) return
  isRunning = true
  isWanted = false
  const isDone = await followMemories().catch(() => false)
  isRunning = false
  // Where there is no model now, the next change tries again.
  if (isDone && isWanted) scheduleVectorUpdate()
}

/** Enough for a while's work; more would be lost when the user quits in the middle. */
const PORTION = 100

/** False when there are no vectors to be had. */
async function followMemories(): Promise<boolean> {
  if (!embedAvailable()) return false
  const vectors = load()
  const texts = new Map((await loadMemories()).map((entry) => [entry.name, memoryText(entry)]))
  const gone = [...vectors.keys()].filter((name) => !texts.has(name))
  for (const name of gone) vectors.delete(name)
  const due = [...texts]
    .map(([name, text]) => ({ name, text, hash: hashOf(text) }))
    .filter(({ name, hash }) => vectors.get(name)?.hash !== hash)
  if (due.length === 0 && gone.length > 0) await store(vectors)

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
  const items: string[] = []
  for (const [name, item] of vectors) {
    item.written ??= JSON.stringify({ hash: item.hash, vec: Array.from(item.vector, rounded) })
    items.push(`${JSON.stringify(name)}:${item.written}`)
    await giveWay()
  }
  const { mark, dims } = activeEmbedModel()
  writeFileAtomicSync(
    fileOf(),
    `{"model":${JSON.stringify(mark)},"dims":${dims},"items":{${items.join(',')}}}`,
  )
}

/** What lies behind the sixth digit changes no likeness. */
const rounded = (value: number) => Math.round(value * 1e6) / 1e6
