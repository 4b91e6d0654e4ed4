// Answers for dictated words: cleans them up, translates them or answers a question. The reply is typed as it is, so it contains
// nothing else.

import { textIn } from '../../../src/shared/interface-language.ts'
import { DICTATED } from '../../dictated.ts'
import { findAnswer } from './search.ts'
import { languageFor } from './speech.ts'

const NOISES = /(?:\b(?:um|uh|erm)\b|[呃嗯])[,，]? ?/gi

export function cleanUp(dictated: string): string {
  const text = dictated.replace(NOISES, '').trim()
  return text.charAt(0).toUpperCase() + text.slice(1)
}

/**
 * Translates the sample sentences of dictation, even if only the beginning of one was said. Other texts aren't
 * translated.
 */
export function translateDictated(instructions: string, given: string): string {
  const from = languageFor(given)
  const to = from === 'zh' ? 'en' : 'zh'
  const target = /translate it into .*(English|Chinese)/.exec(instructions)?.[1]
  const isOther = instructions.includes('translate it into') && !target
  if (isOther || (target && (target === 'Chinese') === (from === 'zh'))) return cleanUp(given)

  let rest = given.trim()
  const translated: string[] = []
  for (const sentence of DICTATED) {
    const isWhole = rest.startsWith(sentence[from])
    if (!rest || (!isWhole && !sentence[from].startsWith(rest))) continue
    rest = isWhole ? rest.slice(sentence[from].length).trim() : ''
    translated.push(cleanUp(sentence[to]))
  }
  return [...translated, rest].filter(Boolean).join(to === 'en' ? ' ' : '')
}

const EXCERPT = /^- \[(.*?)\] (.*)$/gm

/** Answers a question with a sentence from the user's notes, which are in the instructions. */
export function answerDictated(instructions: string, question: string): string {
  const passages = [...instructions.matchAll(EXCERPT)].flatMap(([, topic = '', text = '']) =>
    text
      .split(/(?<=[.!?。！？])\s*/)
      .map((one) => ({ who: '', at: '', before: '', text: one, source: '', topic })),
  )
  const found = findAnswer(cleanUp(question), passages)
  if (found) return found.text
  return textIn(languageFor(question), {
    en: 'Your notes say nothing about that.',
    zh: '你的笔记里没有提到这件事。',
  })
}
