// Decides whether two texts are about the same matter, by the terms that they share. If this is too lenient, two
// promises become one and the other is forgotten. If it is too strict, the user is reminded of the same matter twice.

import { tellsApart, thingsIn, withoutDates } from '../../shared/words/particulars.ts'
import { shareTerms, terms } from '../../shared/words/terms.ts'

/** Which share of the terms must occur in both texts, counted in the text that has fewer. */
const SHARED_BY_SAME_MATTER = 0.6

/** Returns a function that tells whether another text is about the same matter as this one. */
export function isSameMatterAs(text: string): (other: string) => boolean {
  const own = new Set(terms(text))
  const isApart = tellsApart(withoutDates(text))
  return (other) => {
    const others = new Set(terms(other))
    const [fewer, more] = own.size <= others.size ? [own, others] : [others, own]
    if (!shareTerms(fewer, more, SHARED_BY_SAME_MATTER) || isApart(withoutDates(other))) return false
    return !(namesMoreThan(other, text) && namesMoreThan(text, other))
  }
}

/** Whether `text` names a person or a thing that `other` doesn't. */
function namesMoreThan(other: string, text: string): boolean {
  const known = other.toLowerCase()
  return thingsIn(text).some((thing) => !known.includes(thing))
}
