// The skills of the local service about which Ombrel knows something. Other skills work too, but need the user's go-ahead
// more often.

import { appleCalendar } from './apple-calendar.ts'
import { appleReminders } from './apple-reminders.ts'
import { googleWorkspace } from './google-workspace.ts'
import type { KnownSkill, SkillCall } from './known-skill.ts'
import { noteTaker } from './note-taker.ts'

const KNOWN_SKILLS: Record<string, KnownSkill> = {
  gws: googleWorkspace,
  'apple-calendar': appleCalendar,
  'apple-reminders': appleReminders,
  'note-taker': noteTaker,
  slack: { name: { en: 'Slack', zh: 'Slack' } },
  notion: { name: { en: 'Notion', zh: 'Notion' } },
  github: { name: { en: 'GitHub', zh: 'GitHub' } },
  telegram: { name: { en: 'Telegram', zh: 'Telegram' } },
  wiki: { name: { en: 'the wiki', zh: '维基' } },
}

export function knownSkill({ skillId }: Pick<SkillCall, 'skillId'>): KnownSkill | undefined {
  const id = skillId.toLowerCase()
  return Object.hasOwn(KNOWN_SKILLS, id) ? KNOWN_SKILLS[id] : undefined
}
