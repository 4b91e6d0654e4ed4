// What Ombrel knows about the skill for Apple Reminders.

import { list, record, text } from '../../../shared/untrusted.ts'
import { emptiedIn, goneWith } from './events.ts'
import { textsBeside, withoutNulls } from './field-values.ts'
import type { Behind, KnownSkill, SkillCall } from './known-skill.ts'
import { idIn, lookUp } from './look-up.ts'

/** The first word of the tool's name, such as "create" in "create_reminder". */
const verbOf = ({ tool }: SkillCall) => tool.toLowerCase().replace(/_.*/, '')
const adds = (call: SkillCall) => ['create', 'add', 'new'].includes(verbOf(call))

const IDS = ['id', 'uid', 'reminder_id']
/** What a reminder says. Any other text, such as the name of a list, may stand for people who see it. */
const WORDS = ['name', 'title', 'body', 'notes', 'url']
const TIMES = ['due_date', 'recurrence', 'priority']
const LISTS = ['list', 'list_name', 'list_id']

/** The id of the reminder that a call changes, ticks off or deletes; empty for other calls. */
const changedId = ({ tool, inner }: SkillCall) =>
  /^(?:update|complete|delete)_reminder$/i.test(tool) ? idIn(inner, IDS) : ''

/** Others may see the list, but who ticks off, moves or deletes a reminder tells them nothing. */
const tellsNothing = (call: SkillCall) => changedId(call) !== '' && !WORDS.some((name) => name in call.inner)

export const appleReminders: KnownSkill = {
  name: { en: 'Apple Reminders', zh: '提醒事项' },
  inPlainForm: withoutNulls,
  titles: {
    create_reminder: { en: 'Add a reminder to Apple Reminders', zh: '在「提醒事项」里加一条提醒' },
    update_reminder: { en: 'Change a reminder in Apple Reminders', zh: '修改「提醒事项」里的一条提醒' },
    complete_reminder: {
      en: 'Tick off a reminder in Apple Reminders',
      zh: '把「提醒事项」里的一条提醒标为完成',
    },
    delete_reminder: { en: 'Delete a reminder from Apple Reminders', zh: '删掉「提醒事项」里的一条提醒' },
  },
  async behindIds(call) {
    const id = changedId(call)
    const isDeleted = verbOf(call) === 'delete'
    const found = id ? await findReminder(id, isDeleted ? undefined : call.inner) : { texts: {}, people: [] }
    // What can't be found isn't deleted. Anything else can be taken back, so the card shows the id alone.
    return found ?? (isDeleted ? null : { texts: {}, people: [], reaches: 'somebody' })
  },
  staysHere: (call) => adds(call) || tellsNothing(call),
  reaches(call) {
    const others = textsBeside([...IDS, ...WORDS, ...TIMES], call.inner)
    return adds(call) || others.length > 0 ? others : null
  },
  tells(call) {
    const told = textsBeside([...IDS, ...TIMES, ...LISTS], call.inner)
    const isInList = adds(call) || changedId(call) !== ''
    return isInList && textsBeside([...IDS, ...TIMES, ...LISTS, ...WORDS], call.inner).length === 0
      ? told
      : null
  },
  mayBePrepared: ({ tool }) => tool.toLowerCase() === 'create_reminder',
}

const MOST_IN_LIST = 500

/** Without `changes`, the call deletes the reminder. */
async function findReminder(id: string, changes?: Record<string, unknown>): Promise<Behind | null> {
  const { lists } = await lookUp('apple-reminders', 'list_lists', {})
  const found = list(lists).map(async (one) => {
    const listName = text(record(one).name)
    const asked = { list_name: listName, limit: MOST_IN_LIST }
    const { reminders } = await lookUp('apple-reminders', 'list_reminders', asked)
    const reminder = list(reminders)
      .map(record)
      .find((fields) => IDS.some((field) => fields[field] === id))
    const emptied = emptiedIn(record(reminder), changes)
    const says = emptied || goneWith(record(reminder), changes)
    return { listName, name: text(reminder?.name), due: text(reminder?.due_date), emptied, says }
  })
  const reminder = (await Promise.all(found)).find(({ name }) => name)
  if (!reminder) return null
  const { name, listName, due, emptied, says } = reminder
  const texts = { reminder: name, 'in the list': listName, 'on now': due, ...(says && { 'says now': says }) }
  return { name, people: [], texts, ...(emptied && { reaches: 'somebody' }) }
}
