// What Ombrel knows about the skill for Apple Reminders.

import { textsBeside } from './field-values.ts'
import type { KnownSkill, SkillCall } from './known-skill.ts'

/** The first word of the tool's name, such as "create" in "create_reminder". */
const verbOf = ({ tool }: SkillCall) => tool.toLowerCase().replace(/_.*/, '')
const adds = (call: SkillCall) => ['create', 'add', 'new'].includes(verbOf(call))

const IDS = ['id', 'uid', 'reminder_id']
/** What a reminder says. Any other text, such as the name of a list, may stand for people who see it. */
const WORDS = ['name', 'title', 'body', 'notes', 'url', 'due_date', 'recurrence', 'priority']

export const appleReminders: KnownSkill = {
  name: { en: 'Apple Reminders', zh: '提醒事项' },
  titles: {
    create_reminder: { en: 'Add a reminder to Apple Reminders', zh: '在「提醒事项」里加一条提醒' },
    update_reminder: { en: 'Change a reminder in Apple Reminders', zh: '修改「提醒事项」里的一条提醒' },
    complete_reminder: {
      en: 'Tick off a reminder in Apple Reminders',
      zh: '把「提醒事项」里的一条提醒标为完成',
    },
    delete_reminder: { en: 'Delete a reminder from Apple Reminders', zh: '删掉「提醒事项」里的一条提醒' },
  },
  staysHere: adds,
  reaches(call) {
    const others = textsBeside([...IDS, ...WORDS], call.inner)
    return adds(call) || others.length > 0 ? others : null
  },
  mayBePrepared: ({ tool }) => tool.toLowerCase() === 'create_reminder',
}
