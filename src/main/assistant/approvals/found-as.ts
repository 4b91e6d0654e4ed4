import { escapeRe, excerpt, inOneLine } from '../../../shared/text.ts'
import { parseSkillCall } from '../skills/skill-calls.ts'
import { recipientsOf } from '../trust/recipients.ts'
import type { ToolCall, Turn } from '../turn.ts'

const FOUND_CHARS = 200
const LOOKED_AT = 2000
/** Up to the bracket that closes it: a name may have one, too. */
const RECORD = /^(?:"(?:[^"\\]|\\.)*"|[^"}\n])*/

/** What a skill has said of those whom a call names only by an id: the user can't know who "U04AB12" is. */
export function foundAs(call: ToolCall, { serverWords }: Turn): Record<string, string> {
  const skill = parseSkillCall(call)
  const reached = skill && recipientsOf(skill)
  const ids = Array.isArray(reached) ? reached.filter((one) => /^[^@]*\d[^@]*$/.test(one)) : []
  const said = serverWords.get(skill?.skillId ?? '') ?? ''
  const found = ids.map((id) => {
    // Anybody can write in a message whose id it is.
    const at = said.search(new RegExp(`"id"\\s*:\\s*"${escapeRe(id)}"`))
    const start = Math.max(said.lastIndexOf('{', at), said.lastIndexOf('\n', at)) + 1
    const [about = ''] = at < 0 ? [] : RECORD.exec(excerpt(said, start, start + LOOKED_AT))!
    return excerpt(inOneLine(about.replace(/["\\:,{[\]]+/g, ' ')), 0, FOUND_CHARS)
  })
  return { 'found as': found.filter(Boolean).join('; ') }
}
