// Words the message that tells the user how approved actions have ended.

import type { InterfaceLanguage, Texts } from '../../../shared/interface-language.ts'
import { nameOfCall } from '../../assistant/approvals/call-view.ts'
import type { Proposal } from '../../assistant/approvals/proposals.ts'
import { escapeMarkdown } from '../../chat/escape-markdown.ts'

export interface Outcome {
  proposal: Proposal
  /** Only for "done", "failed" and "moved" it is known whether the action went through. "moved" means that another account is connected now. */
  state: 'done' | 'failed' | 'moved' | 'cutOff' | 'unanswered' | 'brokenOff'
}

interface Words {
  sentences: Record<Outcome['state'], (names: string) => string>
  /** Joins the names of several actions. */
  listed: (names: string[]) => string
  betweenSentences: string
  again: string
  no: string
}

const CHECK = 'please check, and tell me if it still needs doing.'
const WONT_REPEAT = `I can't tell whether it went through, so I won't do it again — ${CHECK}`
const CHINESE_WONT_REPEAT = '我不确定有没有办成，所以不会重做。请看一眼；没办成的话告诉我。'

const WORDS: Texts<Words> = {
  en: {
    sentences: {
      done: (names) => `Done: ${names}.`,
      failed: (names) => `${names} didn't go through this time — tap again in a bit, or just tell me.`,
      moved: (names) =>
        `I left out ${names}: another account is connected now than when I prepared it. If you still want it, tell me, and I'll do it from the new account.`,
      cutOff: (names) =>
        `${names} was cut off when Ombrel closed last time. I can't tell whether it went through, so I did not do it again — ${CHECK}`,
      unanswered: (names) => `${names} gave no answer for two minutes. ${WONT_REPEAT}`,
      brokenOff: (names) => `${names} broke off halfway. ${WONT_REPEAT}`,
    },
    listed: (names) => names.map((name) => `“${name}”`).join(', '),
    betweenSentences: ' ',
    again: 'Try again',
    no: 'No need',
  },
  zh: {
    sentences: {
      done: (names) => `好，办了：${names}。`,
      failed: (names) => `${names}这次没办成，稍后再点一次，或者直接告诉我。`,
      moved: (names) =>
        `${names}没有办：我准备好之后，连接的账号换过了。还需要的话告诉我，我用现在的账号来办。`,
      cutOff: (names) =>
        `${names}上次做到一半 Ombrel 被关掉了，我不确定有没有办成，所以没有重做。请看一眼；没办成的话告诉我，我再来。`,
      unanswered: (names) => `${names}等了两分钟还没有回音，${CHINESE_WONT_REPEAT}`,
      brokenOff: (names) => `${names}做到一半断了，${CHINESE_WONT_REPEAT}`,
    },
    listed: (names) => names.map((name) => `「${name}」`).join('、'),
    betweenSentences: '',
    again: '再试一次',
    no: '不用了',
  },
}

/** The text of the message, with chips to repeat the actions that have failed. Empty when there are no outcomes. */
export function outcomeText(outcomes: Outcome[], language: InterfaceLanguage): string {
  const { sentences, listed, betweenSentences, again, no } = WORDS[language]
  const said = Object.entries(sentences).flatMap(([kind, sentence]) => {
    const names = outcomes
      .filter(({ state }) => state === kind)
      .map(({ proposal }) => escapeMarkdown(nameOfCall(proposal, language)))
    return names.length > 0 ? sentence(listed(names)) : []
  })
  const text = said.join(betweenSentences)
  const failed = outcomes.filter(({ state }) => state === 'failed').map(({ proposal }) => proposal.id)
  if (failed.length === 0) return text
  const ids = failed.join('.')
  return [text, `>>> [act_ok:${ids}] ${again}`, `>>> [act_no:${ids}] ${no}`].join('\n')
}
