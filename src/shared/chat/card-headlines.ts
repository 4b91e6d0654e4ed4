// The headlines of the cards that show the user what the assistant does. By its headline, the page tells a card from the answer above it.

import type { InterfaceLanguage } from '../interface-language.ts'

type Headline = 'waiting' | 'approved' | 'notSent' | 'notDone' | 'sent' | 'done'

export const HEADLINES: Record<InterfaceLanguage, Record<Headline, string>> = {
  en: {
    waiting: '✋ Needs your OK',
    approved: '👍 You said yes',
    notSent: '✋ Not sent',
    notDone: '✋ Not done',
    sent: '📤 Sent',
    done: '📤 Done',
  },
  zh: {
    waiting: '✋ 等你确认',
    approved: '👍 你已同意',
    notSent: '✋ 没有发出',
    notDone: '✋ 没有执行',
    sent: '📤 已发出',
    done: '📤 已执行',
  },
}

const ANY = new RegExp(Object.values(HEADLINES).flatMap(Object.values).join('|'), 'gu')

/** Takes the sign from headlines that a model has written itself. */
export const withoutHeadlines = (words: string) =>
  words.replace(ANY, (headline) => headline.replace(/^\S+ /, ''))

/** Separates an answer that asks for a go-ahead from the card below it. */
export function splitCard(answer: string): { words: string; card: string } {
  const at = [...answer.matchAll(ANY)].findLast(
    ({ index }) => index === 0 || answer[index - 1] === '\n',
  )?.index
  return at === undefined
    ? { words: answer, card: '' }
    : { words: answer.slice(0, at), card: answer.slice(at) }
}
