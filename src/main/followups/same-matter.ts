// Whether two texts are about the same matter, by the terms they share. Too lenient, and one promise is lost in another;
// too strict, and the user hears of one matter twice.

import { dueDate } from '../../shared/due-dates.ts'
import { shareTerms, terms } from '../../shared/terms.ts'

/** Of the text that has fewer terms. */
const SHARED_BY_SAME_MATTER = 0.6

/** Tells which other texts name the same matter as this one. */
export function sameMatter(text: string): (other: string) => boolean {
  const own = new Set(terms(text))
  return (other) => {
    const others = new Set(terms(other))
    const [fewer, more] = own.size <= others.size ? [own, others] : [others, own]
    const isAlike = shareTerms(fewer, more, SHARED_BY_SAME_MATTER)
    return isAlike && !(namesMoreThan(other, text) && namesMoreThan(text, other))
  }
}

// "Send Lena the contract" and "Send Lena the invoice" share most of their words and are two matters, while "Email Lena the
// contract" is the first again: names and things tell matters apart, verbs and adjectives don't. A thing ends its phrase.
const PREPOSITION = 'about|and|as|at|by|for|from|in|into|of|on|or|over|to|with'
const LATIN_THING = String.raw`(?<=\s)(?:\p{Lu}[\p{L}\d]*|\p{Script=Latin}+(?=\s+(?:${PREPOSITION})\b|\s*(?:[^\p{L}\d\s'’-]|$)))`
/** Its last character, which stands before a word for sending, a title or the end. */
const CHINESE_THING = String.raw`\p{Script=Han}(?=[发给送寄传总]|\P{Script=Han}|$)`
const THING = new RegExp(`${LATIN_THING}|${CHINESE_THING}`, 'gu')
/** Here begins why it matters, which each source tells in its own way. */
const REASON = /[,;(，；（]|\s(?:after|because|before|so|until|when)\s/

/** Whether a text names a person or a thing that the other doesn't. */
function namesMoreThan(other: string, text: string): boolean {
  const [matter = ''] = text.split(REASON)
  // What was put off is still the same matter.
  const undated = matter.replace(dueDate(matter)?.hint ?? '', '')
  const known = other.toLowerCase()
  // The "slides" are the "slide deck".
  return (undated.match(THING) ?? []).some((thing) => !known.includes(thing.toLowerCase().replace(/s$/, '')))
}
