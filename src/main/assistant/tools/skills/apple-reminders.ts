import { speaksOf } from '../../trust/speaks-of.ts'
import type { KnownSkill, SkillCall } from './known-skill.ts'

/** "create" of "create_reminder". */
const verbOf = ({ tool }: SkillCall) => tool.toLowerCase().replace(/_.*/, '')
const adds = (call: SkillCall) => ['create', 'add', 'new'].includes(verbOf(call))

export const appleReminders: KnownSkill = {
  name: { en: 'Apple Reminders', zh: '提醒事项' },
  // Lists of reminders can be shared, and Ombrel puts there what was said in a meeting.
  othersWords: () => 'atHand',
  staysHere: (call) => verbOf(call) !== '',
  isGrave: (call, turn) =>
    adds(call) || (verbOf(call) === 'complete' && speaksOf('finishing', turn)) ? false : null,
  isAskedFor: (call, turn) => adds(call) && (speaksOf('reminders', turn) || speaksOf('todos', turn)),
  mayBePrepared: ({ tool }) => tool.toLowerCase() === 'create_reminder',
}
