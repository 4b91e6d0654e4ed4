// Skills and their tools under names that users know: "Notion" and "create page" for "notion" and "create_page".

import type { Texts } from '../../../shared/interface-language.ts'
import { isExternalSkill, nameOfServer } from '../../connections/call-server.ts'
import { nameOfInstalledSkill } from '../../service/skills.ts'
import type { SkillCall } from './known-skill.ts'
import { knownSkill } from './known-skills.ts'

export function nameOfSkill(call: Pick<SkillCall, 'skillId'>): Texts {
  const { skillId } = call
  const given = isExternalSkill(skillId) ? nameOfServer(skillId) : nameOfInstalledSkill(skillId)
  const name = given ?? skillId
  return knownSkill(call)?.name ?? { en: name, zh: name }
}

export function nameOfTool(tool: string): string {
  return tool
    .replace(/(?<=[\p{L}\p{N}])[_-]+(?=[\p{L}\p{N}])/gu, ' ')
    .replace(/(?<=\p{Ll})\p{Lu}(?=\p{Ll})/gu, (letter) => ` ${letter.toLowerCase()}`)
}
