// Sorts the pages that a search has found, and chooses which of them are shown.

import type { WikiSearchHit } from '../../shared/contract/wiki.ts'
import { freshness, pageTime, sourceTime } from '../../shared/dates/source-day.ts'
import { likenessOf } from '../../shared/words/terms.ts'
import { tokenize } from './words.ts'

export interface Candidate {
  hit: WikiSearchHit
  /** The sum of what `placeValue` returns for the places of the page in the rankings. */
  score: number
  /** How well the title fits the question, see `titleFit`. */
  titleFit: number
}

export const SEARCH_LIMIT = 40
/** The most that is added to the score of a recent page, as a share of the score. */
const RECENCY_TILT = 0.12
/** The share of its score that a page loses when it repeats another one. */
const MMR_LAMBDA = 0.5

/** Returns the best pages: first those whose title was asked for, then the others by score, with a bonus for recent ones. */
export function rankPages(candidates: Candidate[]): WikiSearchHit[] {
  const tilted = candidates.map((candidate) => {
    const { relPath, title } = candidate.hit
    const tilt = 1 + RECENCY_TILT * freshness(sourceTime(relPath, title, pageTime(candidate.hit)))
    return { ...candidate, score: candidate.score * tilt }
  })
  tilted.sort(
    (one, other) =>
      other.titleFit - one.titleFit || other.score - one.score || other.hit.mtime - one.hit.mtime,
  )
  return diversified(tilted.slice(0, 2 * SEARCH_LIMIT))
}

/** Moves pages down that say the same as a page above them, so that the first results don't repeat each other. */
function diversified(candidates: Candidate[]): WikiSearchHit[] {
  const pool = candidates.map((candidate) => ({
    ...candidate,
    words: new Set(tokenize(`${candidate.hit.title} ${candidate.hit.snippet}`)),
    /** How similar the page is to the most similar of the pages above it. */
    likeness: 0,
  }))
  const worth = ({ titleFit, score, likeness }: (typeof pool)[number]) =>
    10 * titleFit + score - MMR_LAMBDA * likeness * score

  const picked: WikiSearchHit[] = []
  while (pool.length > 0 && picked.length < SEARCH_LIMIT) {
    let best = 0
    for (let at = 1; at < pool.length; at++) if (worth(pool[at]!) > worth(pool[best]!)) best = at
    const [next] = pool.splice(best, 1)
    picked.push(next!.hit)
    for (const other of pool) other.likeness = Math.max(other.likeness, likenessOf(next!.words, other.words))
  }
  return picked
}
