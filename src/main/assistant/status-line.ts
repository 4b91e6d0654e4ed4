import { inPlainForm } from './tools/skill-calls.ts'
import type { Line } from './tools/tool.ts'
import { toolNamed } from './tools/tools.ts'
import type { ToolCall } from './turn.ts'

const WORKING: Line = { en: 'Working on it…', zh: '正在处理…' }

/** What the user reads while a call runs. */
export function statusLine(call: ToolCall, isChinese: boolean): string {
  const { name, args } = inPlainForm(call)
  const status = toolNamed(name)?.status ?? WORKING
  const line = typeof status === 'function' ? status(args) : status
  return isChinese ? line.zh : line.en
}
