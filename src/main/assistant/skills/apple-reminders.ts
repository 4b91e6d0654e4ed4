// What Ombrel knows about the skill for Apple Reminders.

import type { KnownSkill, SkillCall } from './known-skill.ts'

/** The first word of the tool's name, such as "create" in "create_reminder". */
const verbOf = ({ tool }: SkillCall) => tool.toLowerCase().replace(/_.*/, '')
const adds = (call: SkillCall) => ['create', 'add', 'new'].includes(verbOf(call))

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
  othersWords: () => false,
  staysHere: adds,
  mayBePrepared: ({ tool }) => tool.toLowerCase() === 'create_reminder',
}
