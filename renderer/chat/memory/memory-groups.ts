// Sorts the memories into the groups under which the list shows them.

import type { MemoryMeta, MemoryType } from '../../../src/shared/contract/bot-memory.ts'
import type { Texts } from '../../../src/shared/interface-language.ts'

/** The headings of the groups, in the order of the list. */
export const GROUPS = {
  about: { en: 'About you', zh: '关于你' },
  instructions: { en: 'Standing instructions', zh: '常设指令' },
  people: { en: 'People', zh: '人' },
  work: { en: 'Work & projects', zh: '工作与项目' },
  decisions: { en: 'Decisions', zh: '决定' },
  schedule: { en: 'Routines, dates & promises', zh: '惯例、日期与承诺' },
  prefs: { en: 'Preferences', zh: '偏好' },
  ombrel: { en: 'How you use Ombrel', zh: '你怎么用 Ombrel' },
  other: { en: 'Other', zh: '其他' },
} satisfies Record<string, Texts>
type Group = keyof typeof GROUPS

const BY_TYPE: Partial<Record<MemoryType, Group>> = {
  instruction: 'instructions',
  person: 'people',
  org: 'people',
  routine: 'schedule',
  event: 'schedule',
  commitment: 'schedule',
  lesson: 'ombrel',
}

/** The groups of further types, except for memories about how the user works with Ombrel. */
const BY_TYPE_UNLESS_ABOUT_OMBREL: Partial<Record<MemoryType, Group>> = {
  user: 'about',
  preference: 'prefs',
  decision: 'decisions',
}

/** Memories with these sources were learned from how the user works with Ombrel. */
const SOURCES_ABOUT_OMBREL = ['usage', 'summary edit']

/** `namesPerson` tells whether a text contains the name of a person whom the user knows. */
export function groupOf(memory: MemoryMeta, namesPerson: (text: string) => boolean): Group {
  const { type, source = '', topic, name, description, aliases = [] } = memory
  if (BY_TYPE[type]) return BY_TYPE[type]
  if (SOURCES_ABOUT_OMBREL.includes(source) || topic === 'ombrel') return 'ombrel'
  if (BY_TYPE_UNLESS_ABOUT_OMBREL[type]) return BY_TYPE_UNLESS_ABOUT_OMBREL[type]
  if (namesPerson([name, description, ...aliases].join(' '))) return 'people'
  return type === 'project' ? 'work' : 'other'
}
