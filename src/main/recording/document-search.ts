import type { SessionDocHit } from '../../shared/contract/recording.ts'
import { delay } from '../foundation/delay.ts'
import { fuse } from '../search/fuse.ts'
import { embedTexts } from '../search/meaning/embed.ts'
import { tokenize } from '../search/words.ts'
import { type DocumentIndex, indexOf } from './document-index.ts'

const HITS = 3
/** Somebody waits for an answer while a document may take minutes to read. */
const PATIENCE_MS = 3000

/** The passages of a meeting's documents that answer a question best; none when it has no documents. */
export async function searchSessionDocs(id: string, question: string): Promise<SessionDocHit[]> {
  const index = indexOf(id)
  await Promise.race([index.whole, delay(PATIENCE_MS)])
  const scores = fuse([byKeywords(index, question), await byMeaning(index, question)])
  return [...scores]
    .sort(([, one], [, other]) => other - one)
    .slice(0, HITS)
    .map(([chunk, score]) => ({
      doc: index.chunks[chunk]!.doc,
      text: index.chunks[chunk]!.text.trim(),
      score,
    }))
}

/** The numbers of the pieces that have words of the question, the best first. */
function byKeywords({ ranking }: DocumentIndex, question: string): number[] {
  const { scores } = ranking.score(tokenize(question))
  return [...scores.keys()]
    .filter((chunk) => scores[chunk]! > 0)
    .sort((one, other) => scores[other]! - scores[one]!)
}

/** All that have a vector, the nearest to the question first. */
async function byMeaning({ chunks }: DocumentIndex, question: string): Promise<number[]> {
  if (!chunks.some(({ vector }) => vector)) return []
  const asked = await Promise.race([embedTexts('query', [question]), delay(PATIENCE_MS)])
  if (!asked) return []
  return chunks
    .flatMap(({ vector }, chunk) => (vector ? [{ chunk, nearness: dotProduct(vector, asked[0]!) }] : []))
    .sort((one, other) => other.nearness - one.nearness)
    .map(({ chunk }) => chunk)
}

function dotProduct(one: Float32Array, other: Float32Array): number {
  // Vectors of two models have nothing in common.
  if (one.length !== other.length) return 0
  return one.reduce((sum, value, place) => sum + value * other[place]!, 0)
}
