// What the assistant may prepare while nobody is there. Nothing that deletes or changes what the user has.

import type { Texts } from '../../../shared/interface-language.ts'
import { trimmed } from '../../../shared/untrusted.ts'
import { isGoogleRun } from '../tools/google-calls.ts'
import { parseSkillCall, type SkillCall } from '../tools/skill-calls.ts'
import type { ToolCall } from '../turn.ts'

const BUILT_IN = ['add_todo', 'schedule_task']

const OF_SKILLS: Record<string, string> = {
  'apple-reminders': 'create_reminder',
  'apple-calendar': 'create_event',
}

const CREATE_EVENT: Texts = { en: 'Create a calendar event', zh: '建一个日历日程' }

/** The shortcuts of Google Workspace, each with what it does. */
const OF_GOOGLE: Record<string, Texts> = {
  'gmail +send': { en: 'Send an email', zh: '发一封邮件' },
  'gmail +reply': { en: 'Reply to an email', zh: '回一封邮件' },
  'gmail +draft': { en: 'Save an email draft', zh: '存一封邮件草稿' },
  'calendar +insert': CREATE_EVENT,
  'calendar +quickadd': CREATE_EVENT,
}

/** Whether a call that changes something may be prepared. */
export function isPreparable(call: ToolCall): boolean {
  const skill = parseSkillCall(call)
  if (!skill) return BUILT_IN.includes(call.name)
  const id = skill.skillId.toLowerCase()
  const isOfSkill = Object.hasOwn(OF_SKILLS, id) && OF_SKILLS[id] === skill.tool.toLowerCase()
  return isOfSkill || googleShortcut(skill) !== null
}

/** What a call does, when it is one of the shortcuts and nothing besides. */
export function googleShortcut(call: SkillCall): Texts | null {
  const { service, helper, resource, sub_resource, method } = call.inner
  const isMore = resource || sub_resource || method || 'dry_run' in call.inner
  if (isMore || !isGoogleRun(call)) return null
  const shortcut = `${trimmed(service)} ${trimmed(helper).replace(/^\+*/, '+')}`.toLowerCase()
  return Object.hasOwn(OF_GOOGLE, shortcut) ? OF_GOOGLE[shortcut]! : null
}
