// Whether two texts are about the same matter, by the terms they share. Too lenient, and one promise is lost in another;
// too strict, and the user hears of one matter twice.

import { terms } from '../../shared/terms.ts'

/** Of the text that has fewer terms. */
const SHARED_BY_SAME_MATTER = 0.6
/** Of the loop's terms, since a message says more besides. */
const SHARED_BY_MENTION = 0.5

/** Tells which other texts name the same matter as this one. */
export function sameMatter(text: string): (other: string) => boolean {
  const own = new Set(terms(text))
  return (other) => {
    const others = new Set(terms(other))
    const [fewer, more] = own.size <= others.size ? [own, others] : [others, own]
    return shareTerms(fewer, more, SHARED_BY_SAME_MATTER)
  }
}

/** Tells which loops a message speaks of, by what they say. */
export function mentionsLoop(message: string): (what: string) => boolean {
  const said = new Set(terms(message))
  return (what) => shareTerms(new Set(terms(what)), said, SHARED_BY_MENTION)
}

/** A single term in common is chance, unless there is only one to have. */
function shareTerms(sought: Set<string>, said: Set<string>, share: number): boolean {
  const shared = [...sought].filter((term) => said.has(term)).length
  return shared > 0 && shared >= Math.min(sought.size, 2) && shared >= sought.size * share
}
