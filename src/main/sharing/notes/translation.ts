// Takes the texts out of an email for its translation, checks what the language model returns and puts the texts back.
// The check matters: if a line were missing, the following ones would be attributed to the wrong people.

import { objectIn } from '../../gateway/reply-json.ts'
import type { NotesEmail } from './notes-email.ts'

/** The texts to translate. The lists are flat: each point is followed by the points below it. A heading has no text of its own. */
export interface NotesWords {
  title: string
  summary: string[]
  decisions: string[]
  tasks: string[]
  follow_ups: string[]
  my_notes: string
  recap?: string
  /** What each point of the summary is about, or an empty text. */
  heads?: string[]
  people?: string[]
  open_questions?: string[]
}

const LISTS = ['summary', 'decisions', 'tasks', 'follow_ups', 'people', 'open_questions'] as const

export function translatableWords(email: NotesEmail, title: string): NotesWords {
  const { recap, summary, by_person = [], open_questions = [], my_notes = '' } = email
  const people = by_person.flatMap(({ items }) => items)
  return {
    title,
    summary: summary.flatMap(({ text, sub = [] }) => [text, ...sub]).filter((text) => text),
    decisions: email.decisions,
    tasks: email.actions.map(({ task }) => task),
    follow_ups: email.follow_ups,
    my_notes,
    ...(recap && { recap }),
    ...(summary.some(({ head }) => head) && { heads: summary.map(({ head = '' }) => head) }),
    ...(people.length > 0 && { people }),
    ...(open_questions.length > 0 && { open_questions }),
  }
}

/** Returns the translated texts, or null if one is missing. */
export function readTranslation(reply: string, source: NotesWords): NotesWords | null {
  const answer = objectIn(reply)
  if (!answer) return null
  const words: NotesWords = { ...source }
  for (const key of LISTS) {
    const original = source[key]
    if (!original?.length) continue
    const translated = sameShape(answer[key], original)
    if (!translated) return null
    words[key] = translated
  }
  for (const key of ['my_notes', 'recap'] as const) {
    if (!source[key]) continue
    const translated = filledText(answer[key])
    if (!translated) return null
    words[key] = translated
  }
  words.title = filledText(answer.title) ?? source.title
  // A point whose heading was not translated keeps the original one.
  if (source.heads)
    words.heads = source.heads.map((head, at) => (head && filledText(headsIn(answer, source)[at])) || head)
  return words
}

function headsIn({ heads }: Record<string, unknown>, source: NotesWords): unknown[] {
  return Array.isArray(heads) && heads.length === source.heads?.length ? heads : []
}

function sameShape(translated: unknown, original: string[]): string[] | null {
  if (!Array.isArray(translated) || translated.length !== original.length) return null
  const isSame = translated.every(
    (item, at) => typeof item === 'string' && (item.trim() || !original[at]!.trim()),
  )
  return isSame ? translated.map((item) => item.trim()) : null
}

function filledText(value: unknown): string | undefined {
  return (typeof value === 'string' && value.trim()) || undefined
}

/** Returns the email with the translated texts. */
export function withTranslation(email: NotesEmail, words: NotesWords): NotesEmail {
  const summary = words.summary.values()
  const people = words.people?.values()
  const next = (list: ArrayIterator<string> | undefined, original: string) => list?.next().value ?? original
  return {
    ...email,
    title: words.title,
    ...(email.recap && { recap: words.recap }),
    summary: email.summary.map(({ head, text, sub }, at) => ({
      ...(head && { head: words.heads?.[at] ?? head }),
      text: text && next(summary, text),
      ...(sub && { sub: sub.map((item) => next(summary, item)) }),
    })),
    ...(email.by_person && {
      by_person: email.by_person.map(({ name, items }) => ({
        name,
        items: items.map((item) => next(people, item)),
      })),
    }),
    decisions: words.decisions,
    ...(email.open_questions && { open_questions: words.open_questions }),
    actions: email.actions.map((action, at) => ({ ...action, task: words.tasks[at] ?? action.task })),
    follow_ups: words.follow_ups,
    ...(email.my_notes && { my_notes: words.my_notes }),
  }
}
