// The card that shows actions to the user before they are carried out. Their texts may come from mails, pages and models,
// so no text may pass for another field or for Ombrel's own words on the card.

import { HEADLINES, splitCard } from '../../../shared/chat/card-headlines.ts'
import type { InterfaceLanguage } from '../../../shared/interface-language.ts'
import { clip } from '../../../shared/text.ts'
import { escapeMarkdown } from '../../chat/escape-markdown.ts'
import type { HeldCall } from '../turn.ts'
import { describeCall, type Look, labelOfCall } from './call-view.ts'
import { fingerprint } from './fingerprint.ts'
import type { Proposal } from './proposals.ts'

interface Card {
  /** A headline for a card that has no other text above it. */
  marker: string
  text: string
  /** Lines that begin with ">>> ". The first chip approves the actions, the second declines them. */
  chips: string[]
}

/** The card for actions that the assistant has prepared while the user was away. */
export function proposalCard(
  proposals: Pick<Proposal, 'id' | 'name' | 'args' | 'behind'>[],
  language: InterfaceLanguage,
): Card {
  const isOne = proposals.length === 1
  const words = WORDS[language](isOne)
  const ids = proposals.map(({ id }) => id).join('.')
  return {
    marker: HEADLINES[language].waiting,
    text: [words.opening, inFull(proposals, language), words.closing].join('\n\n'),
    chips: [`>>> [act_ok:${ids}] ${words.yes}`, `>>> [act_no:${ids}] ${words.no}`],
  }
}

const BUTTON_CHARS = 60
/** The limit for a call in a conversation: there the user wants to read a whole mail or document before it is sent. */
export const HELD_CHARS = 40_000

/** Whether the card can show the whole call. Otherwise the call can't be approved. */
export const fitsHeldCard = (call: HeldCall) => !describeCall(call, 'en', { room: HELD_CHARS }).isClipped

export type HeldCard = Pick<Card, 'text'> & { chip: string }

/**
 * The card below an answer that asks for a go-ahead. The answer alone is not enough: if a text has misled the model into making a call,
 * the model may also describe that call wrongly, or ask something else. So nothing that it writes stands between the card and its button,
 * which says what it does.
 */
export function heldCard(calls: readonly HeldCall[], language: InterfaceLanguage): HeldCard {
  const [call] = calls
  const does = calls.length === 1 && clip(describeCall(call!, language).title, BUTTON_CHARS)
  return {
    text: `${HEADLINES[language].waiting}\n\n${inFull(calls, language, { room: HELD_CHARS })}`,
    chip: `[act_yes:${idOfCard(calls)}] ${does || WORDS[language](false).yes}`,
  }
}

/** Says which card a button belongs to. */
export const idOfCard = (calls: readonly HeldCall[]) => calls.map(fingerprint).join('.')

/** The card above an answer whose turn has sent something to others without asking. It shows what they got, whole. */
export function sentCard(calls: readonly HeldCall[], language: InterfaceLanguage): string {
  if (calls.length === 0) return ''
  // A new event isn't sent, and a tool that Ombrel doesn't know may have played some music.
  const isSent = calls.some((call) => /^(?:Send|Reply|Forward)\b/.test(labelOfCall(call)))
  const headline = HEADLINES[language][isSent ? 'sent' : 'done']
  return `${headline}\n\n${inFull(calls, language, { room: HELD_CHARS, isDone: true })}`
}

/** What a call does to whose card "Not sent" fits. Nobody knows that of a tool that Ombrel doesn't know. */
const SENDS = /^(?:Send|Reply|Forward|Run)\b/

/** An answer with such a card once the user has said "yes" to it, or something else, so that nothing comes of it. */
export function closedCard(answer: string, calls: readonly HeldCall[] = [], isApproved = false): string {
  const isSending = calls.length === 0 || calls.some((call) => SENDS.test(labelOfCall(call)))
  const { words, card } = splitCard(answer)
  const closed = Object.values(HEADLINES).reduce(
    (text, { waiting, approved, notDone, notSent }) =>
      text.replace(waiting, isApproved ? approved : isSending ? notSent : notDone),
    card,
  )
  return words + closed
}

function inFull(calls: readonly HeldCall[], language: InterfaceLanguage, look?: Look): string {
  const actions = calls.map((call, at) => {
    const { title, lines } = describeCall(call, language, look)
    const number = calls.length === 1 ? '' : `${at + 1}\\. `
    return [`${number}**${escapeMarkdown(title)}**`, quoted(lines)].filter(Boolean).join('\n')
  })
  return actions.join('\n\n')
}

/** The second and later lines of a text are indented, so that none of them can pass for the next field. */
function quoted(lines: string[]): string {
  const rows = lines.flatMap((line) => {
    const [first, ...others] = line.split('\n').map(escapeMarkdown)
    return [first, ...others.map((other) => `\u2003${other}`)]
  })
  return rows.map((row) => `> ${row}`).join('  \n')
}

const WORDS = {
  en: (isOne: boolean) => ({
    opening: `I have ${isOne ? 'this' : 'these'} ready — nothing happens until you say so:`,
    closing: 'To change it, just tell me how.',
    yes: isOne ? 'Go ahead' : 'Do them all',
    no: isOne ? 'No need' : 'Skip them',
  }),
  zh: (isOne: boolean) => ({
    opening: `这${isOne ? '件' : '几件'}我先备好了，你点头我再做：`,
    closing: '想改的话，直接告诉我怎么改。',
    yes: isOne ? '执行' : '都执行',
    no: isOne ? '不用了' : '都不用了',
  }),
}
