// The texts of the documents that belong to the latest meetings, in short passages that a question can be compared
// with. This index is kept in memory only: the documents themselves are in the meeting's folder.

import { basename } from 'node:path'
import { errMsg } from '../../shared/text.ts'
import { extractSource } from '../documents/extract-text.ts'
import { attachedDocuments } from '../meetings/meeting-documents.ts'
import { chunkContent } from '../search/chunks.ts'
import { createKeywordRanking, type KeywordRanking } from '../search/keyword-rank.ts'
import { embedTexts } from '../search/meaning/embed.ts'
import { tokenize } from '../search/words.ts'

const MAX_SESSIONS = 4
const DOC_TEXT_CAP = 200_000

interface Chunk {
  doc: string
  text: string
  /** The meaning of the text as a vector. It is added later, or never when the search by meaning is off. */
  vector?: Float32Array
}

export interface DocumentIndex {
  /** Passages, at the positions by which the ranking knows them. */
  chunks: Chunk[]
  ranking: KeywordRanking
  /** Resolves when all documents have been read and added. */
  whole: Promise<unknown>
}

/** The indexes by the id of their meeting, the oldest first. */
const indexes = new Map<string, DocumentIndex>()

/**
 * Returns the index of a meeting. When there is none, a new one is begun with the documents that the meeting already
 * has.
 */
export function indexOf(id: string): DocumentIndex {
  if (!indexes.has(id)) indexDocs(id, attachedDocuments(id))
  return indexes.get(id)!
}

/**
 * Adds documents to the index of a meeting, each as soon as it has been read, which may take minutes. Returns a promise
 * of each document's text, or of null when the document can't be read.
 */
export function indexDocs(id: string, paths: string[]): Promise<string | null>[] {
  const index = indexes.get(id) ?? { chunks: [], ranking: createKeywordRanking(), whole: Promise.resolve() }
  const readings = paths.map(async (path) => {
    const text = await extractAttachment(path)
    if (text !== null) addDocument(index, basename(path), text)
    return text
  })
  index.whole = Promise.all([index.whole, ...readings])
  indexes.set(id, index)
  const [oldest] = indexes.keys()
  if (indexes.size > MAX_SESSIONS) indexes.delete(oldest!)
  return readings
}

async function extractAttachment(path: string): Promise<string | null> {
  try {
    return (await extractSource({ kind: 'file', path })).text
  } catch (error) {
    console.warn('[recording] a document could not be read:', errMsg(error))
    return null
  }
}

function addDocument({ chunks, ranking }: DocumentIndex, doc: string, content: string): void {
  const added: Chunk[] = []
  for (const { text } of chunkContent(content.slice(0, DOC_TEXT_CAP))) {
    const terms = tokenize(text)
    if (terms.length === 0) continue
    ranking.add(terms)
    added.push({ doc, text })
  }
  chunks.push(...added)
  void addVectors(added)
}

async function addVectors(chunks: Chunk[]): Promise<void> {
  const vectors = await embedTexts(
    'passage',
    chunks.map(({ text }) => text),
  )
  for (const [place, vector] of (vectors ?? []).entries()) chunks[place]!.vector = vector
}

/** Frees the memory. A later question has the documents read again. */
export function dropDocs(): void {
  indexes.clear()
}
