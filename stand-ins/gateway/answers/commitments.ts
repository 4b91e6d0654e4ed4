import { dateText, dayIn } from './dates.ts'
import { isPromise } from './kinds.ts'
import { isChinese, type Sentence } from './speech.ts'
import { task } from './wording.ts'

const NOW = /Current local time: (\S+)/

/** The one commitment in a line of a running meeting ("LINE (You): I'll send it tomorrow"). */
export function findCommitment(instructions: string, given: string) {
  const [, who = '', text = ''] = /LINE \((.+?)\): (.+)/.exec(given) ?? []
  const line: Sentence = { who, text, at: '', before: '' }
  const meeting = /\b(?:schedule|set up a call|let's meet)\b|约[个一]|开[个一]?会/i.test(text)
  if (!isPromise(line) && !meeting) return { type: 'none' }
  const day = dayIn(text, new Date(NOW.exec(instructions)?.[1] ?? Date.now()))
  const mine = who === 'You'
  return {
    type: meeting ? 'meeting' : day ? 'remind' : 'todo',
    owner: mine ? 'me' : 'other',
    forMe: mine || /\byou\b|你/i.test(text),
    confidence: 0.9,
    title: task(line).slice(0, isChinese(text) ? 24 : 90),
    when: day && `${dateText(day)}T${meeting ? '10' : '09'}:00`,
    missing: meeting && !day ? ['when'] : [],
    uncertain: [],
  }
}

/** Looks at a draft of such a commitment again and lets it stand. */
export function confirmCommitment(given: string) {
  const draft = JSON.parse(/DRAFT: (\{.*\})/.exec(given)?.[1] ?? '{}')
  return { keep: Boolean(draft.title), title: draft.title, when: draft.when, confidence: 0.85, uncertain: [] }
}
