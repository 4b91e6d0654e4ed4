// Finds the names of people and projects in texts.

import { escapeRe, lowerCase, withPlainLetters } from '../text.ts'
import { isEverydayWord } from './everyday-names.ts'
import { isPartOfWords, SCRIPTS_WITHOUT_GAPS, wordBegins } from './word-edges.ts'

/** The characters of Latin names. With a Unicode class instead, the pattern of each name takes ten times as long to compile. */
const CHARACTER = '[a-z0-9\u00c0-\u024f\u1e00-\u1eff]'
const IS_LATIN = new RegExp(`^${CHARACTER}(?:${CHARACTER}|[\\s.'’&\\-])*$`, 'iu')
const WORD = new RegExp(`${CHARACTER}+`, 'gu')
const HAS_NO_GAPS = new RegExp(`[${SCRIPTS_WITHOUT_GAPS}]`, 'u')

interface Named {
  name: string
  aliases: string[]
  /** People have the kind "person". */
  kind: string
}

export function namesOf({ name, aliases }: Named): string[] {
  return [name, ...aliases]
}

/** The match contains plain letters, and so does its `input`. Its place is the same as in the original text. */
type FindName = (text: string) => RegExpExecArray | null

/** Returns a function that finds the first place where a text names `entity`, and not somebody else of `entities`. */
export function mentionSearch(entity: Named, entities: Named[]): FindName {
  const search = nameSearch(inSmallLetters(namesOf(entity)), peopleIn(entities))
  return (text) => search(withPlainLetters(text))
}

function peopleIn(entities: Named[]): string[] {
  return inSmallLetters(entities.filter(({ kind }) => kind === 'person').flatMap(namesOf))
}

/** The names in lower case, without those that are too short to be a name. */
function inSmallLetters(names: string[]): string[] {
  return names.map((name) => lowerCase(name.trim().normalize('NFC'))).filter((name) => name.length >= 2)
}

/**
 * Finds one of the names in `own` in a text with plain letters. The longest name at a place counts, so that "Ann Lee" doesn't
 * name Ann if one of the `people` is called Ann Lee. Latin names have to be whole words: "planning" doesn't name Ann.
 */
function nameSearch(own: string[], people: string[]): FindName {
  const others = own.flatMap((part) => {
    const longer = people.filter((name) => name.includes(part) && !own.includes(name))
    const asWord = new RegExp(patternOf(part), 'u')
    return longer.filter((name) => asWord.test(name))
  })
  const longestFirst = [...own, ...others].sort((one, other) => other.length - one.length)
  // Only the names in `own` are in a group, which shows below whose name was found.
  const patterns = longestFirst.map((name) => (own.includes(name) ? `(${patternOf(name)})` : patternOf(name)))
  const any = new RegExp(patterns.join('|') || '(?!)', 'giu')
  return (text) => {
    for (const found of text.matchAll(any)) {
      const isOwn = found.slice(1).some((group) => group !== undefined)
      if (!isOwn || isEverydayWord(text, found[0], found.index)) continue
      if (!isPartOfWords(text, found[0], found.index)) return found
    }
    return null
  }
}

const LETTER = '[\\p{L}\\p{M}]'

function patternOf(name: string): string {
  const words = name.split(/\s+/).map(escapeRe).join('\\s+').replace(/['’]/g, "['’]")
  if (IS_LATIN.test(name)) return `(?<!${CHARACTER})${words}(?!${CHARACTER})`
  // रामा doesn't name राम.
  return HAS_NO_GAPS.test(name) ? words : `${wordBegins(name, LETTER)}${words}(?!${LETTER})`
}

type FindNamed<Entity> = (text: string) => Map<Entity, RegExpExecArray>

/**
 * Returns a function that finds out which of thousands of people and projects a text names, and where it first names each. To
 * be fast, it looks for the single words of all names at once, and then only for the names whose words all occur in the text.
 * `givenNames` are further names of some people.
 */
export function nameFinder<Entity extends Named>(
  entities: Entity[],
  givenNames = new Map<Entity, string>(),
): FindNamed<Entity> {
  const people = peopleIn(entities)
  const known = entities.map((entity) => ({
    entity,
    names: inSmallLetters([...namesOf(entity), givenNames.get(entity) ?? '']),
    search: null as FindName | null,
  }))
  const clues = known.flatMap(({ names }, position) => names.map((name) => ({ position, ...clueOf(name) })))
  const byFirstWord = Map.groupBy(clues, ({ words }) => words[0]!)
  const otherScripts = new Set(clues.filter(({ isLatin }) => !isLatin).map(({ words }) => words[0]![0]!))

  function candidatesIn(text: string): number[] {
    const present = new Set(text.match(WORD))
    for (let at = 0; at < text.length; at++) {
      if (otherScripts.has(text[at]!)) present.add(text.slice(at, at + 2))
    }
    const begun = [...present].flatMap((word) => byFirstWord.get(word) ?? [])
    const likely = begun.filter(({ words }) => words.every((word) => present.has(word)))
    return [...new Set(likely.map(({ position }) => position))].sort((one, other) => one - other)
  }

  return (written) => {
    const text = withPlainLetters(written)
    const found = new Map<Entity, RegExpExecArray>()
    for (const position of candidatesIn(text.toLowerCase())) {
      const candidate = known[position]!
      candidate.search ??= nameSearch(candidate.names, people)
      const place = candidate.search(text)
      if (place) found.set(candidate.entity, place)
    }
    return found
  }
}

/** The words that occur in every text that contains the name. For a name that isn't Latin, these are its first two characters. */
function clueOf(name: string): { words: string[]; isLatin: boolean } {
  const isLatin = IS_LATIN.test(name)
  return { words: isLatin ? name.match(WORD)! : [name.slice(0, 2)], isLatin }
}

const MIN_GIVEN_NAME = 3

/** The given names that belong to only one person. A person may have several pages, and then has the same family name on each. */
export function givenNames<Entity extends Named>(entities: Entity[]): Map<Entity, string> {
  const fullNames = new Map<Entity, string[]>()
  const namesakes = new Map<string, Set<string>>()
  for (const entity of entities) {
    const name = entity.name.trim().toLowerCase()
    const [given = '', family] = name.split(/\s+/)
    const isFullName = entity.kind === 'person' && family !== undefined && IS_LATIN.test(name)
    if (!isFullName || given.length < MIN_GIVEN_NAME) continue
    fullNames.set(entity, [given, family])
    namesakes.set(given, (namesakes.get(given) ?? new Set()).add(family))
  }
  const unique = [...fullNames].filter(([, [given]]) => namesakes.get(given!)!.size === 1)
  return new Map(unique.map(([entity, [given]]) => [entity, given!]))
}
