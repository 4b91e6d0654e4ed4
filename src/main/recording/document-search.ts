import type { SessionDocHit } from '../../shared/contract/recording.ts'
import { delay } from '../foundation/delay.ts'
import { tokenize } from '../search/words.ts'
import { type DocumentIndex, indexOf } from './document-index.ts'

const HITS = 3
/** Somebody waits for an answer while a document may take minutes to read. */
const PATIENCE_MS = 3000
const RRF_K = 60

/** The passages of a meeting's documents that answer a question best; none when it has no documents. */
export async function searchSessionDocs(id: string, question: string): Promise<SessionDocHit[]> {
  const index = indexOf(id)
  await Promise.race([index.whole, delay(PATIENCE_MS)])
  return fused([byKeywords(index, question)])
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

/** One order out of several: what stands high in any of them stands high in it. */
function fused(rankings: number[][]): [chunk: number, score: number][] {
  const scores = new Map<number, number>()
  for (const ranking of rankings) {
    for (const [place, chunk] of ranking.entries()) {
      scores.set(chunk, (scores.get(chunk) ?? 0) + 1 / (RRF_K + place + 1))
    }
  }
  return [...scores].sort(([, one], [, other]) => other - one)
}
