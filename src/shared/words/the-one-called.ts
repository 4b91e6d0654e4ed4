// Finds out which of the user's things a text from a model means.

import { lowerCase } from '../text.ts'
import { mentionsName } from './mentions.ts'

interface Naming<Thing> {
  nameOf: (thing: Thing) => string
  /** Whether a thing is more likely to be meant than others with such a name, for example since it isn't done. */
  isCurrent?: (thing: Thing) => boolean
  /** Whether a name may mean the same in other words. */
  isAlike?: (name: string) => boolean
}

/**
 * The thing with this name, or else the one whose name contains it as whole words: "Call Ann" isn't "Call Annabel". Null if it
 * isn't clear which one is meant. Then the user is to be asked, or the model would delete or change a wrong one.
 */
export function theOneCalled<Thing>(
  sought: string,
  things: readonly Thing[],
  { nameOf, isCurrent = () => true, isAlike = () => false }: Naming<Thing>,
): Thing | null {
  const wanted = plain(sought)
  if (!wanted) return null
  const tests = [
    (name: string) => plain(name) === wanted,
    (name: string) => mentionsName(name, wanted),
    isAlike,
  ]
  for (const fits of tests) {
    const found = things.filter((thing) => fits(nameOf(thing)))
    const current = found.filter(isCurrent)
    const [first, second] = current.length > 0 ? current : found
    if (first) return second ? null : first
  }
  return null
}

const plain = (name: string) => lowerCase(name.normalize('NFC')).trim()
