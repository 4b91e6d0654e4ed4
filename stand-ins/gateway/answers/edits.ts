// Finds out what can be learned from a user's changes to a summary: how names are spelt, and what the user doesn't want in it.

import { textIn } from '../../../src/shared/interface-language.ts'
import { pairsIn } from '../../../src/shared/words/terms.ts'
import { languageFor } from './speech.ts'

const SHORTER = 0.7
/** Two names count as spellings of the same name if they share this part of their letter pairs. */
const SAME_NAME = 0.5

export function lessonsOfEdit(given: string) {
  const [before = '', after = ''] = given.replace(/^BEFORE:\n/, '').split('\n\nAFTER:\n')
  const gone = namesIn(before).filter((name) => !after.includes(name))
  const fresh = namesIn(after).filter((name) => !before.includes(name))
  const terms = fresh.flatMap((right) => {
    const wrong = gone.find((name) => likeness(name, right) >= SAME_NAME)
    return wrong ? [{ wrong, right }] : []
  })
  return { terms, preference: preferenceOf(before, after) }
}

const namesIn = (text: string) => [...new Set(text.match(/\p{Lu}\p{L}{3,}/gu))]

function likeness(one: string, other: string): number {
  const [pairs, others] = [pairsIn(one.toLowerCase()), pairsIn(other.toLowerCase())]
  return pairs.filter((pair) => others.includes(pair)).length / Math.max(pairs.length, others.length)
}

function preferenceOf(before: string, after: string) {
  const language = languageFor(after)
  const headings = [...before.matchAll(/^## (.+)$/gm)].map(([, heading]) => heading!)
  const dropped = headings.find((heading) => !after.includes(heading))
  if (dropped && after.includes('## ')) {
    const rule = textIn(language, {
      en: `Leave out the section "${dropped}".`,
      zh: `不要写「${dropped}」这一部分。`,
    })
    return { name: `without ${dropped}`, rule }
  }
  if (after.length > before.length * SHORTER) return null
  return {
    name: 'short-summaries',
    rule: textIn(language, { en: 'Keep summaries short.', zh: '摘要要写得简短。' }),
  }
}
