// Leaves work to coding agents: now, or as a scheduled task.

import { textIn } from '../../../src/shared/interface-language.ts'
import { isLater, LATER_ELSEWHERE, partsFor, refersBack } from '../answers/agent-plan.ts'
import { upper } from '../answers/wording.ts'
import { call, doAndTell, type Move } from './move.ts'
import { matterOf, specOf } from './reminders.ts'
import type { Talk } from './talk.ts'

/** Null if the message asks no agent, or none could take over. */
export function leaveToAgent(talk: Talk): Move | null {
  const { question, isTask, calls, tools, language } = talk
  const [part] = isTask ? [] : partsFor(question.replaceAll('@', ''))
  if (!part) return null
  const spec = (isLater(question) || isLater(part.task)) && specOf(question)
  if (spec) {
    const task = matterOf(part.task) || upper(part.task)
    return doAndTell(talk, 'schedule_task', { title: task, instruction: task, spec, agent: part.agent })
  }
  if (LATER_ELSEWHERE.test(question)) {
    return textIn(language, {
      en: 'I can only read days and times in English and Chinese. When shall it be done?',
      zh: '我只看得懂中文和英文的日期和时间。什么时候做？',
    })
  }
  if (!tools.includes('delegate_to_agent') || calls.some(({ name }) => name === 'delegate_to_agent'))
    return null
  const reason = 'The user names the agent.'
  return call('delegate_to_agent', { reason, agent: part.agent, refers_back: refersBack(question) })
}
