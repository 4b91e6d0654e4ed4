// Decides whether two texts are about the same matter, by the terms that they share. If this is too lenient, two
// promises become one and the other is forgotten. If it is too strict, the user is reminded of the same matter twice.

import { lowerCase } from '../../shared/text.ts'
import { EAST_ASIAN } from '../../shared/words/east-asian.ts'
import { containsThing, tellsApart, thingsIn, withoutDates } from '../../shared/words/particulars.ts'
import { shareTerms, terms } from '../../shared/words/terms.ts'

/** The share of the terms that must occur in both texts, counted in the text that has fewer. */
const SHARED_BY_SAME_MATTER = 0.6

/** Returns a function that tells whether another text is about the same matter as this one. */
export function isSameMatterAs(text: string): (other: string) => boolean {
  const own = new Set(terms(text))
  const isApart = tellsApart(withoutDates(text))
  return (other) => {
    const others = new Set(terms(other))
    const [fewer, more] = own.size <= others.size ? [own, others] : [others, own]
    if (!shareTerms(fewer, more, SHARED_BY_SAME_MATTER) || isApart(withoutDates(other))) return false
    return !(namesMoreThan(other, text) && namesMoreThan(text, other)) && !areOfOtherKinds(text, other)
  }
}

/**
 * Returns a function that tells whether another text says just this, with no word more or less. "Call Ann about the contract" may be the
 * same matter as "Call Ann", but who has called her hasn't always spoken of the contract.
 */
export function saysJust(text: string): (other: string) => boolean {
  const own = wordsOf(text)
  return (other) => wordsOf(other) === own
}

const wordsOf = (text: string) =>
  lowerCase(text.normalize('NFC'))
    .replace(/[\p{P}\s]+/gu, ' ')
    .trim()

/** Words before a thing that don't say of which kind it is, but for example whose it is, or in which state. */
const NO_KIND =
  /^(?:about|and|as|at|by|for|from|in|into|of|on|or|over|to|with|the|an?|my|our|your|his|her|its|their|this|that|these|those|all|both|some|any|new|newest|old|latest|last|final|first|second|third|next|current|full|short|whole|entire|complete|clean|draft|same|other|missing|rest|\p{L}+ed)$/u

/** Whether both texts name the same sort of thing, but of two kinds, such as a price list and a guest list. */
function areOfOtherKinds(one: string, other: string): boolean {
  const kinds = kindsOf(other)
  return [...kindsOf(one)].some(([thing, kind]) => {
    const otherKind = kinds.get(thing)
    return otherKind !== undefined && !hasWord(other, kind) && !hasWord(one, otherKind)
  })
}

/** The word before each thing that says of which kind it is. The first word of a text is usually a verb. */
function kindsOf(text: string): Map<string, string> {
  const words = text.toLowerCase().match(/[\p{L}\p{N}'’]+/gu) ?? []
  const things = new Set(thingsIn(text, { people: false }))
  return new Map(
    words.flatMap((word, at) => {
      const [thing, kind = ''] = [word.replace(/s$/, ''), words[at - 1]]
      return at > 1 && things.has(thing) && !NO_KIND.test(kind) ? [[thing, kind]] : []
    }),
  )
}

const hasWord = (text: string, word: string) => text.toLowerCase().includes(word)

/** Whether `text` names a person or a thing that `other` doesn't. */
function namesMoreThan(other: string, text: string): boolean {
  const isKnown = containsThing(other)
  return [...thingsIn(text), ...thingFirstIn(text)].some((thing) => !isKnown(thing))
}

const ENDS_WITH_VERB = /(?<!\p{L})\p{Ll}+(?:en|ern|eln)[\s.!]*$/u
const ENGLISH = /\s(?:the|to|of|for|with)\s/

/** A task in German has its verb at the end, and so may begin with its thing: "Vertrag an Lena schicken". */
function thingFirstIn(text: string): string[] {
  const [first = ''] = /^\p{Lu}\p{L}+/u.exec(text) ?? []
  return first && ENDS_WITH_VERB.test(text) && !ENGLISH.test(text)
    ? [first.toLowerCase().replace(/s$/, '')]
    : []
}

/** The people and things that a task names, without the verb at the end of a German one. */
export function subjectsOf(task: string): string[] {
  const first = thingFirstIn(withoutDates(task))
  return first.length > 0 ? [...first, ...thingsIn(task).slice(0, -1)] : thingsIn(task)
}

const ASIAN = new RegExp(`[${EAST_ASIAN}]`)

/**
 * Models confuse matters and lines. A text that has no word of a matter, nor the name of somebody in it, isn't about it, unless one is a
 * translation.
 */
export function mayBeAbout({ what, who = [] }: { what: string; who?: string[] }, text: string): boolean {
  const isTranslated = ASIAN.test(what) !== ASIAN.test(text)
  const said = new Set(terms(text))
  return isTranslated || terms([what, ...who].join(' ')).some((term) => said.has(term))
}
