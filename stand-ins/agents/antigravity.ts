// The stand-in for Antigravity's command line. The program that it replaces says in its log, and not in its output, that nobody is
// signed in. It may change files in each folder that it was given, whatever its mode.

import { appendFileSync } from 'node:fs'
import { text } from 'node:stream/consumers'
import { type Options, readArguments } from './arguments.ts'
import { hang, leaveProgram } from './leftover.ts'
import { fail, say } from './output.ts'
import { told } from './told.ts'
import { OutOfQuota, work } from './work.ts'

const OPTIONS: Options = {
  '-p': 1,
  '--output-format': 1,
  '--print-timeout': 1,
  '--add-dir': 1,
  '--mode': 1,
  '--log-file': 1,
}

export async function antigravity(args: string[]): Promise<number> {
  const { fault } = told('agy')
  if (fault === 'broken') return fail('agy: cannot execute binary file', 126)
  if (args[0] === '--version') return say('0.0.0 (stand-in for Antigravity)')
  const { options, unknown } = readArguments(args, OPTIONS)
  if (unknown) return fail(`unknown flag: ${unknown}`, 2)
  const option = (name: string) => options.get(name)?.at(-1)
  const log = option('--log-file')
  const writeLog = (words: string) => log && appendFileSync(log, `${new Date().toISOString()} ${words}\n`)
  const reply = (fields: object) => console.log(JSON.stringify(fields))

  if (fault === 'crashes') return 2
  if (fault === 'signed out') {
    writeLog('Print mode: not authenticated')
    reply({ status: 'ERROR', response: '' })
    return 1
  }
  writeLog('Print mode: silent auth succeeded')
  if (fault === 'out of quota') return outOfQuota()
  if (fault === 'outdated') return fail('version 1.9.0 or newer is required. Run `agy update`.', 1)
  if (fault === 'hangs' || fault === 'hangs on') return hang(fault === 'hangs on')
  while (fault === 'floods') {
    await new Promise((ready) => process.stdout.write('x'.repeat(10_000), ready))
  }
  const task = option('-p') ?? (await text(process.stdin))
  if (!task.trim()) return fail('Error: the prompt is empty', 1)
  if (fault === 'denied') return fail('Permission for run_command was auto-denied: nobody can approve it.', 0)
  try {
    const folder = options.get('--add-dir')?.[0]
    const answer = await work({
      program: 'agy',
      task,
      folder: folder ?? process.cwd(),
      mayRead: folder !== undefined,
      mayEdit: folder !== undefined,
      mayRun: option('--mode') === 'auto',
      onStep: ({ tool, on }) => writeLog(`${tool} ${on}`),
    })
    if (fault === 'leaves programs') leaveProgram(folder ?? process.cwd())
    reply({ status: 'SUCCESS', response: answer })
    return 0
  } catch (error) {
    if (error instanceof OutOfQuota) return outOfQuota()
    throw error
  }
}

function outOfQuota(): number {
  return say(
    JSON.stringify({ status: 'ERROR', response: 'Quota exceeded. Usage limit resets in 2 hours.' }),
    1,
  )
}
