// Texts that both the card "Team" in the settings and the view "Admin" show.

import { counted } from '../../src/shared/counts.ts'
import type { Texts } from '../../src/shared/interface-language.ts'

export const TEAM_WORDS = {
  en: {
    checking: 'Checking…',
    members: (count: number) => counted(count, 'member'),
    roles: { admin: 'Admin', member: 'Member' },
    join: (name: string) => `Join ${name}`,
    joined: (name = 'the team') => `You're in ${name} now.`,
  },
  zh: {
    checking: '正在读取…',
    members: (count: number) => `${count} 位成员`,
    roles: { admin: '管理员', member: '成员' },
    join: (name: string) => `加入 ${name}`,
    joined: (name = '团队') => `你已加入 ${name}。`,
  },
} satisfies Texts<unknown>
