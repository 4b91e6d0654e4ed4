// What a call of a skill does to what exists already. Only the name of its tool and its fields tell that.

import { record, text } from '../../../shared/untrusted.ts'
import type { Args, Effect } from '../tool.ts'

const TIME = /^(?:start|end|due)(?:_date)?$/
const IS_ID = /(?:^|_)u?id$/i

export function effectOfSkill({ tool_name, arguments: inner }: Args): Effect {
  const tool = text(tool_name)
  if (/delete|remove/i.test(tool)) return 'removes'
  const { json = inner } = record(inner)
  const changed = Object.keys(record(json)).filter((name) => !IS_ID.test(name))
  // What was only moved can be moved back.
  const isMoved = changed.length > 0 && changed.every((name) => TIME.test(name))
  if (isMoved) return 'moves'
  return /^complete/i.test(tool) ? 'closes' : 'rewrites'
}
