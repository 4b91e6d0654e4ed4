/*
 * Turns text into memories by patterns alone, in three separate ways. One sentence becomes a
 * single memory, a numbered list of facts gets a name and a type for each entry, and a listing of
 * stored memories becomes a page with sections. Types and sections come from ordered tables, in
 * which the first row that fits wins.
 */
import { textIn } from '../../../src/shared/interface-language.ts'
import { terms } from '../../../src/shared/words/terms.ts'
import { languageFor } from './speech.ts'

const KINDS: [RegExp, string][] = [
  [/\b(?:prefer|like|love|hate)s?\b|喜欢|讨厌/i, 'preference'],
  [/\bdecided\b|决定/i, 'decision'],
  [/\bI(?:'m| am| live| work)\b|我是|我住/i, 'user'],
]

/** Makes a memory of a sentence, in the user's own words. */
export function fileMemory(sentence: string) {
  const words = [...new Set(terms(sentence))]
  const [, type = 'fact'] = KINDS.find(([pattern]) => pattern.test(sentence)) ?? []
  // Repeated words are already gone here, so the name has up to four different ones.
  return {
    name: words.slice(0, 4).join('-'),
    description: sentence,
    type,
    body: sentence,
    aliases: words.slice(0, 6),
  }
}

const PERSON = [
  /^(\p{Lu}\p{L}+(?: \p{Lu}\p{L}+)?) (?:(?:at \p{Lu}\p{L}+ )?(?:wants|likes|prefers|leads|designs|approves|can)|is (?:the|our|\p{Lu}\p{L}+['’]s)) /u,
  /^(\p{Script=Han}{2,3})是.*(?:联系人|经理|总监|负责人)/u,
]
const FACT_TYPES: [RegExp, string][] = [
  [/\b(?:sells|runs) |^\p{Script=Han}{2}(?:物流|包装|科技|公司|集团)/u, 'org'],
  [/\bdecided\b|决定/i, 'decision'],
  [/\bevery (?:day|week|month|\w+day)\b|每[天周月]/i, 'routine'],
]

/** Gives each of the numbered facts of a meeting a name and a type, as memories need them. */
export function labelFacts(given: string) {
  const facts = [...given.matchAll(/^(\d)\. (.+)$/gm)].map(([, n, fact = '']) => {
    // A person beats the types below: "Priya leads the review every week" is about a person, not a
    // routine.
    const person = PERSON.map((pattern) => pattern.exec(fact)?.[1]).find(Boolean)
    const [, type = 'fact'] = FACT_TYPES.find(([pattern]) => pattern.test(fact)) ?? []
    return {
      n: Number(n),
      keep: true,
      name: terms(fact).slice(0, 4).join('-'),
      type: person ? 'person' : type,
      people: person ? [person] : [],
      topic: 'work',
    }
  })
  return { facts }
}

/**
 * The last row fits everything, so the lookup below can't fail. Rows ending in " $" rely on the
 * space that is captured with the kind.
 */
const SECTIONS: [section: string, fits: RegExp][] = [
  ['basics', /^user \|/],
  ['work', /^(?:project|decision) \||^fact \| work/],
  ['people', /^(?:person|org) \|/],
  ['life', /^(?:routine|event) \|| (?:life|family) $/],
  ['style', /^(?:instruction|lesson) \|/],
  ['ombrel', / ombrel $/],
  ['basics', /^/],
]

/** Arranges the lines of a list of memories into the page that the user reads. */
export function arrangeMemories(given: string) {
  const items = [...given.matchAll(/^([a-z0-9-]+) \| (\w+ \| [\w-]+ )\| (.*?) \| /gm)].map(
    ([, id, kind = '', text]) => ({ key: SECTIONS.find(([, fits]) => fits.test(kind))![0], text, ids: [id] }),
  )
  // The sections follow the order in which their first items appear in the listing, not the order
  // of the table.
  const language = languageFor(items.map(({ text }) => text).join(' '))
  return {
    language,
    intro: textIn(language, {
      en: 'This is what I have learned about you so far.',
      zh: '这是我目前对你的了解。',
    }),
    sections: [...Map.groupBy(items, ({ key }) => key)].map(([key, own]) => ({
      key,
      items: own.map(({ text, ids }) => ({ text, ids })),
    })),
  }
}
