// Whether two texts are about the same matter, by the terms they share. Too lenient, and one promise is lost in another;
// too strict, and the user hears of one matter twice.

import { tellsApart, thingsIn, withoutDates } from '../../shared/words/particulars.ts'
import { shareTerms, terms } from '../../shared/words/terms.ts'

/** Of the text that has fewer terms. */
const SHARED_BY_SAME_MATTER = 0.6

/** Tells which other texts name the same matter as this one. */
export function sameMatter(text: string): (other: string) => boolean {
  const own = new Set(terms(text))
  const isApart = tellsApart(withoutDates(text))
  return (other) => {
    const others = new Set(terms(other))
    const [fewer, more] = own.size <= others.size ? [own, others] : [others, own]
    if (!shareTerms(fewer, more, SHARED_BY_SAME_MATTER) || isApart(withoutDates(other))) return false
    return !(namesMoreThan(other, text) && namesMoreThan(text, other))
  }
}

/** Whether a text names a person or a thing that the other doesn't. */
function namesMoreThan(other: string, text: string): boolean {
  const known = other.toLowerCase()
  return thingsIn(text).some((thing) => !known.includes(thing))
}
