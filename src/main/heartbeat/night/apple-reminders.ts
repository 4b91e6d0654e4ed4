import { excerpt } from '../../../shared/text.ts'
import { list, record, trimmed } from '../../../shared/untrusted.ts'
import { readSetting } from '../../foundation/settings.ts'
import { skillWasUsed } from '../../memory/learning/habits.ts'
import { callSkill } from '../../service/skills.ts'

const SKILL = 'apple-reminders'
const TIMEOUT_MS = 20_000
const MOST_LISTS = 5
const MOST_IN_LIST = 25
const NAME_CHARS = 120

/** Returns the user's reminders, one a line. They are only read for users who have worked with them in Ombrel. */
export async function appleReminders(): Promise<string> {
  if (!skillWasUsed(SKILL) || readSetting('disabledSkills').includes(SKILL)) return ''
  const { lists } = await callSkill(SKILL, 'list_lists', {}, TIMEOUT_MS)
  const names = list(lists)
    .slice(0, MOST_LISTS)
    .map((one) => trimmed(record(one).name))
  const lines: string[] = []
  for (const name of names.filter((one) => one)) {
    const asked = { list_name: name, limit: MOST_IN_LIST }
    const { reminders } = await callSkill(SKILL, 'list_reminders', asked, TIMEOUT_MS)
    lines.push(...list(reminders).flatMap((one) => lineOf(name, record(one))))
  }
  return lines.join('\n')
}

function lineOf(listName: string, { name, due_date }: Record<string, unknown>): string[] {
  const due = trimmed(due_date).slice(0, 10)
  const title = excerpt(trimmed(name), 0, NAME_CHARS)
  return title ? [`- [${listName}] ${title}${due && ` (due ${due})`}`] : []
}
