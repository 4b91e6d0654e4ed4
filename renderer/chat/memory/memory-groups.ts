// The parts of the list of memories.

import type { MemoryMeta, MemoryType } from '../../../src/shared/contract/memory.ts'
import type { Texts } from '../../../src/shared/interface-language.ts'

/** In the order of the list. */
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

/** Where a memory of these types stands, unless it came from how the user works with Ombrel. */
const BY_TYPE_ELSE: Partial<Record<MemoryType, Group>> = {
  user: 'about',
  preference: 'prefs',
  decision: 'decisions',
}

const OF_USE = ['usage', 'summary edit']

/** `namesPerson` tells whether a text is about somebody whom the user knows. */
export function groupOf(memory: MemoryMeta, namesPerson: (text: string) => boolean): Group {
  const { type, source = '', topic, name, description, aliases = [] } = memory
  if (BY_TYPE[type]) return BY_TYPE[type]
  if (OF_USE.includes(source) || topic === 'ombrel') return 'ombrel'
  if (BY_TYPE_ELSE[type]) return BY_TYPE_ELSE[type]
  if (namesPerson([name, description, ...aliases].join(' '))) return 'people'
  return type === 'project' ? 'work' : 'other'
}
