import { say } from '../../machine-language.ts'
import type { Skill } from './skill.ts'

const LIST = say({ en: 'Reminders', zh: '提醒事项' })
const SAMPLES = [
  { id: 'sample-1', list: LIST, name: say({ en: 'Renew the passport', zh: '换护照' }) },
  { id: 'sample-2', list: LIST, name: say({ en: 'Return the drill to Jonas', zh: '把电钻还给陈默' }) },
]

/** It can't add a reminder, since the user would then look for it in Apple Reminders. */
export const reminders: Skill = {
  id: 'apple-reminders',
  name: 'Apple Reminders',
  tools: {
    list_lists: {
      about: 'The names of the lists.',
      run: () => ({ lists: [{ name: LIST }] }),
    },
    list_reminders: {
      about: 'Open reminders of a list. Arguments: list_name, limit.',
      run: ({ list_name, limit }) => {
        const wanted = SAMPLES.filter(({ list }) => !list_name || list === list_name)
        return { reminders: wanted.slice(0, Number(limit) || 25) }
      },
    },
  },
}
