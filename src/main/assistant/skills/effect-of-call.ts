// What a call of a skill does to what exists already. Nobody but the name of its tool says that.

import { text } from '../../../shared/untrusted.ts'
import type { Args, Effect } from '../tool.ts'

export function effectOfCall({ tool_name }: Args): Effect {
  const tool = text(tool_name)
  if (/delete|remove/i.test(tool)) return 'removes'
  return /^complete/i.test(tool) ? 'closes' : 'rewrites'
}
