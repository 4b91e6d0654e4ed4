// The stand-ins for the coding agents. Each takes the arguments of the real program and prints what that would print, but does
// the task by rules (see `work.ts`).

import { antigravity } from './antigravity.ts'
import { claude } from './claude.ts'
import { codex } from './codex.ts'
import { cursor } from './cursor.ts'
import { endWithoutHome, hang } from './leftover.ts'
import { type AgentProgram, told } from './told.ts'

const PROGRAMS: Record<string, (args: string[]) => Promise<number>> = {
  claude,
  codex,
  agy: antigravity,
  'cursor-agent': cursor,
}

const [name = '', ...args] = process.argv.slice(2)
endWithoutHome()
if (told(name as AgentProgram).fault === 'stuck') await hang(false)
const exitCode = await PROGRAMS[name]!(args)
// The output may still be on its way, so the process isn't ended before it is written.
process.stdout.write('', () => process.exit(exitCode))
