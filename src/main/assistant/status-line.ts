import type { Texts } from '../../shared/interface-language.ts'
import type { Args, Tool } from './tools/tool.ts'
import type { Turn } from './turn.ts'

const WORKING: Texts = { en: 'Working on it…', zh: '正在处理…' }

/** What the user reads while a tool runs. */
export function statusLine({ status = WORKING }: Partial<Tool> = {}, args: Args, { say }: Turn): string {
  return say(typeof status === 'function' ? status(args) : status)
}
