// The stand-in for the assistant's language model. It calls tools by simple rules, so that the chat can be tried without a
// real model.

import { randomUUID } from 'node:crypto'
import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { leaveToAgent } from './agents.ts'
import { askForWord } from './held.ts'
import { admitLimits } from './look-up.ts'
import type { Move } from './move.ts'
import { isAboutReminder, remind, setUpRoutine } from './reminders.ts'
import { tell } from './results.ts'
import { byRule } from './rules.ts'
import { readTalk, type Talk } from './talk.ts'
import { answerUnasked } from './unasked.ts'

const APPROVED = /NOW been carried out with these results:\n([\s\S]*?)\nDo NOT call/
/** The application asks the model to check again what the user has agreed to, since their "yes" came late. */
const ASKED_AGAIN = /it is not clear that they meant these/
/** The beginning of a tool's answer when the call has to wait for the user's approval. */
const HELD = /^HELD\b/

export function converse(fields: Record<string, unknown>, pictureText = '') {
  const talk = readTalk(fields.messages as never, (fields.tools ?? []) as never, pictureText)
  const move = nextMove(talk)
  if (typeof move === 'string') return { role: 'assistant', content: move }
  return {
    role: 'assistant',
    content: null,
    tool_calls: move.map(({ name, args }) => ({
      id: randomUUID(),
      type: 'function',
      function: { name, arguments: JSON.stringify(args) },
    })),
  }
}

function nextMove(talk: Talk): Move {
  const { question, context, language, calls, tools } = talk
  const [, approved] = APPROVED.exec(context) ?? []
  if (approved) return tellApproved(approved, language)
  if (ASKED_AGAIN.test(context) || calls.some(({ result }) => HELD.test(result))) return askForWord(language)
  if (talk.hasPicture && !/save|ingest|存/i.test(question)) return aboutPicture(talk)

  const move =
    answerUnasked(talk) ??
    (isAboutReminder(talk) ? remind(talk) : (leaveToAgent(talk) ?? setUpRoutine(talk) ?? byRule(talk)))
  if (typeof move === 'string' || move.every(({ name }) => tools.includes(name))) return move
  return admitLimits(talk)
}

function tellApproved(results: string, language: InterfaceLanguage): string {
  const lines = results.split('\n').map((line) => {
    const [, name, result] = /^(\w+): (.*)$/.exec(line) ?? []
    return name ? tell({ name, result: result! }, language) : line
  })
  return lines.join('\n\n')
}

function aboutPicture({ pictureText, language }: Talk): string {
  const save = textIn(language, { en: '>>> Save it to my Knowledge', zh: '>>> 存进我的知识库' })
  const advice = textIn(language, {
    en: 'The model here only reads the text in pictures. Set OMBREL_MODEL_URL to a server whose model can see them to ask for more.',
    zh: '这里的模型只认得图里的文字。把 OMBREL_MODEL_URL 设为一个能看图的模型服务，就可以问图片的内容。',
  })
  const opening = textIn(language, { en: 'It says:', zh: '图里写着：' })
  const quoted = pictureText && `${opening}\n\n> ${pictureText.replaceAll('\n', '  \n> ')}`
  return [quoted, advice, save].filter(Boolean).join('\n\n')
}
