import { randomUUID } from 'node:crypto'
import { inStandIn, readJson, writeWhole } from '../data-folder.ts'
import type { Skill } from './skill.ts'

interface Reminder {
  id: string
  list: string
  name: string
  due_date?: string
  body?: string
}

const LIST = 'Reminders'
const SAMPLES: Reminder[] = [
  { id: 'sample-1', list: LIST, name: 'Renew the passport' },
  { id: 'sample-2', list: LIST, name: 'Return the drill to Jonas' },
]

const file = () => inStandIn('reminders.json')
const all = () => readJson<Reminder[]>(file()) ?? SAMPLES

export const reminders: Skill = {
  id: 'apple-reminders',
  name: 'Apple Reminders',
  tools: {
    list_lists: {
      about: 'The names of the lists.',
      run: () => ({ lists: [...new Set(all().map((one) => one.list))].map((name) => ({ name })) }),
    },
    list_reminders: {
      about: 'Open reminders of a list. Arguments: list_name, limit.',
      run: ({ list_name, limit }) => {
        const wanted = all().filter((one) => !list_name || one.list === list_name)
        return { reminders: wanted.slice(0, Number(limit) || 25) }
      },
    },
    create_reminder: {
      about: 'Adds a reminder. Arguments: name, due_date, body, list_name.',
      run: ({ name, due_date, body, list_name }) => {
        if (typeof name !== 'string' || !name.trim()) throw new Error('The reminder needs a name.')
        const reminder = {
          id: randomUUID(),
          list: String(list_name ?? LIST),
          name,
          due_date,
          body,
        } as Reminder
        writeWhole(file(), JSON.stringify([...all(), reminder], null, 2))
        return { created: reminder }
      },
    },
  },
}
