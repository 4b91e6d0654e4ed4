// Finds the names of people and projects in texts.

import { escapeRe } from './text.ts'

/** What Latin names are made of. The same as a class of Unicode takes ten times as long to compile, for each name. */
const CHARACTER = '[a-z0-9\u00c0-\u024f\u1e00-\u1eff]'
const IS_LATIN = new RegExp(`^${CHARACTER}(?:${CHARACTER}|[\\s.'’&\\-])*$`, 'iu')
const WORD = new RegExp(`${CHARACTER}+`, 'gu')

/** Names that are words as well: only with a capital is "Will" somebody. */
const EVERYDAY_WORDS = new Set(
  (
    'amber april art august bill brook buck carol chance chase cliff daisy dawn dean don drew earnest faith frank ' +
    'gene grace grant guy hazel heather holly hope hunter iris ivy jack jade jay jean jewel joy june lance lane ' +
    'lily mark max may melody mercy miles nick norm olive page pat pearl penny pierce ray reed rich rob robin ' +
    'rose ruby rusty sage sandy sky stone sue summer sunny violet wade ward will wren young'
  ).split(' '),
)

type FindName = (text: string) => RegExpExecArray | null

/**
 * Finds the first place where a text has one of the names, and the longest of them there. Latin names count as whole
 * words, so that "planning" names no Ann; Chinese has no blanks between words.
 */
export function nameSearch(names: string[]): FindName {
  const longestFirst = names.filter(isName).sort((one, other) => other.length - one.length)
  const pattern = new RegExp(longestFirst.map(patternOf).join('|') || '(?!)', 'giu')
  return (text) => {
    for (const found of text.matchAll(pattern)) if (!EVERYDAY_WORDS.has(found[0])) return found
    return null
  }
}

function isName(name: string): boolean {
  return name.trim().length >= 2
}

function patternOf(name: string): string {
  const words = name.trim().split(/\s+/).map(escapeRe).join('\\s+').replace(/['’]/g, "['’]")
  return IS_LATIN.test(name.trim()) ? `(?<!${CHARACTER})${words}(?!${CHARACTER})` : words
}

type Find<Owner> = (text: string) => Map<Owner, RegExpExecArray>

/**
 * Answers which of thousands of owners a text names, in their order, and where first. It goes through the text once and
 * looks closer only at those whose words all stand there.
 */
export function nameFinder<Owner>(namesOf: Map<Owner, string[]>): Find<Owner> {
  const owners = [...namesOf].map(([owner, names]) => ({ owner, names, search: null as FindName | null }))
  const clues = owners.flatMap(({ names }, position) =>
    names.filter(isName).map((name) => ({ position, ...clueOf(name.trim().toLowerCase()) })),
  )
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

  return (text) => {
    const found = new Map<Owner, RegExpExecArray>()
    for (const position of candidatesIn(text.toLowerCase())) {
      const candidate = owners[position]!
      candidate.search ??= nameSearch(candidate.names)
      const place = candidate.search(text)
      if (place) found.set(candidate.owner, place)
    }
    return found
  }
}

/** The words that stand in a text that has the name; where words have no end, its first two characters have to do. */
function clueOf(name: string): { words: string[]; isLatin: boolean } {
  const isLatin = IS_LATIN.test(name)
  return { words: isLatin ? name.match(WORD)! : [name.slice(0, 2)], isLatin }
}

interface Person {
  name: string
  kind: string
}

const MIN_GIVEN_NAME = 3

/** The given names that only one person has, whoever may have several pages. */
export function givenNames<Entity extends Person>(entities: Entity[]): Map<Entity, string> {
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
