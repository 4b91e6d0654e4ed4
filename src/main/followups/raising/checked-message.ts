// Decides which loops the assistant's check may close. Usually, only other people's words say that a matter is settled.
// So the check may close what Ombrel has concluded by itself, but about what somebody has promised, the user is asked.

import { type InterfaceLanguage, type Texts, textIn } from '../../../shared/interface-language.ts'
import { inOneLine } from '../../../shared/text.ts'
import { escapeMarkdown } from '../../chat/escape-markdown.ts'
import { isFromMail } from '../from-mail.ts'
import { type FollowUpLoop, matterNow } from '../loop.ts'
import { mayBeAbout } from '../same-matter.ts'
import type { DueLoop } from './pick-due.ts'
import type { Verdict } from './verdicts.ts'

interface Checked {
  /** Empty if there is nothing to remind the user of. */
  message: string
  verdicts: Verdict[]
}

/** Returns the message with the questions to the user, and for each loop the verdict that counts. */
export function checkedMessage(
  { message, verdicts }: Checked,
  picks: DueLoop[],
  language: InterfaceLanguage,
): Checked {
  const added: string[] = []
  // Models leave out matters without saying so, and one tap would then close these as well.
  const told = picks.filter(({ loop }) => mayBeAbout(loop, message))
  const counting = picks.map((pick): Verdict => {
    const { loop } = pick
    const { id, origin } = loop
    const verdict = verdicts.find((other) => other.id === id) ?? { id, state: 'open' }
    const isMissing = told.length > 0 && !told.includes(pick)
    const isWithOther = isToldWithOther(verdict, verdicts, picks)
    const isOpen =
      verdict.state === 'open' || isGoneForEachOther(verdict, verdicts) || (isWithOther && isMissing)
    const isUnsaid = !message || verdict.said === false
    if (isOpen && isMissing && !isUnsaid) added.push(`- ${escapeMarkdown(inOneLine(matterNow(loop)))}`)
    if (isOpen) return { id, state: 'open', ...(isUnsaid && { said: false }) }
    // A mail can say anything. Only what people do on its thread closes such a loop.
    if (isFromMail(loop)) return { id, state: 'open', said: false }
    if (origin === 'inferred' || isWithOther) return verdict
    added.push(questionAbout(loop, verdict, language))
    return { id, state: 'open' }
  })
  return { message: [message, ...added].filter(Boolean).join('\n\n'), verdicts: counting }
}

const QUESTIONS: Record<'done' | 'gone', Texts<(what: string) => string>> = {
  done: {
    en: (what) => `Is “${what}” done? It looks like it`,
    zh: (what) => `「${what}」是不是已经办好了？看起来是`,
  },
  gone: {
    en: (what) => `Is “${what}” no longer needed? It looks like it`,
    zh: (what) => `「${what}」是不是不用办了？看起来是`,
  },
}

function questionAbout(
  loop: FollowUpLoop,
  { state, note = '' }: Verdict,
  language: InterfaceLanguage,
): string {
  const question = QUESTIONS[state === 'done' ? 'done' : 'gone'][language](
    escapeMarkdown(inOneLine(matterNow(loop))),
  )
  const reason = escapeMarkdown(inOneLine(note).replace(/[.。]$/, ''))
  return textIn(language, {
    en: `${[question, reason].filter(Boolean).join(': ')}.`,
    zh: `${[question, reason].filter(Boolean).join('：')}。`,
  })
}

/** Whether this is the same matter as another one that the message mentions. */
function isToldWithOther({ id, state, note = '' }: Verdict, all: Verdict[], picks: DueLoop[]): boolean {
  const isOpen = (other: string) => all.every((verdict) => verdict.id !== other || verdict.state === 'open')
  const isNamed = (other: string) => other !== id && note.includes(other)
  return state === 'gone' && picks.some(({ loop }) => isNamed(loop.id) && isOpen(loop.id))
}

/**
 * Of two entries about one matter, the model is to close one. If it closes each because of the other, nothing is left.
 */
function isGoneForEachOther({ id, state, note = '' }: Verdict, all: Verdict[]): boolean {
  return all.some(
    (other) =>
      other.id !== id &&
      state === 'gone' &&
      other.state === 'gone' &&
      note.includes(other.id) &&
      other.note?.includes(id),
  )
}
