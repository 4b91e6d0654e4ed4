// Leaves work to coding agents: now, or as a scheduled task.

import { isLater, partsFor, refersBack } from '../answers/agent-plan.ts'
import { upper } from '../answers/wording.ts'
import { call, doAndTell, type Move } from './move.ts'
import { specOf } from './reminders.ts'
import type { Talk } from './talk.ts'

/** Null if the message asks no agent, or none could take over. */
export function leaveToAgent(talk: Talk): Move | null {
  const { question, isTask, calls, tools } = talk
  const [part] = isTask ? [] : partsFor(question.replaceAll('@', ''))
  if (!part) return null
  const spec = isLater(question) && specOf(question)
  if (spec) {
    const { agent, task } = part
    return doAndTell(talk, 'schedule_task', { title: upper(task), instruction: upper(task), spec, agent })
  }
  if (!tools.includes('delegate_to_agent') || calls.some(({ name }) => name === 'delegate_to_agent'))
    return null
  const reason = 'The user names the agent.'
  return call('delegate_to_agent', { reason, agent: part.agent, refers_back: refersBack(question) })
}
