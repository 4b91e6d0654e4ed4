// The stand-in for the Cursor Agent. Without `--force`, the program that it replaces only proposes its changes, and without `--trust`, it
// refuses each folder in which the user has never started it. This one knows no folder.

import { text } from 'node:stream/consumers'
import { type Options, readArguments } from './arguments.ts'
import { hang, leaveProgram } from './leftover.ts'
import { fail, say } from './output.ts'
import { told } from './told.ts'
import { OutOfQuota, work } from './work.ts'

const OPTIONS: Options = {
  '-p': 0,
  '--print': 0,
  '--trust': 0,
  '--output-format': 1,
  '--force': 0,
  '-f': 0,
  '--model': 1,
}
const UNTRUSTED = `⚠ Workspace Trust Required

Cursor Agent can execute code and access files in this directory.
Run it here once, or pass --trust if you trust the contents of this directory.`

/**
 * Resolves to the exit code that main.ts hands to process.exit. The order of the checks decides
 * what a fault touches: 'broken' stops even --version, while 'crashes' or 'out of quota' only show
 * after the options are read, so --version and status still answer normally.
 */
export async function cursor(args: string[]): Promise<number> {
  const { fault } = told('cursor-agent')
  if (fault === 'broken') return fail('Error: Cannot find module', 1)
  if (args[0] === '--version') return say('0.0.0 (stand-in for Cursor Agent)')
  if (args[0] === 'status') {
    return fault === 'signed out' ? say('Not logged in', 1) : say('Logged in as maya@northpine.example')
  }
  const { options, words, unknown } = readArguments(args, OPTIONS)
  if (unknown) return fail(`error: unknown option '${unknown}'`, 1)
  if (fault === 'outdated' && options.has('--trust')) return fail("error: unknown option '--trust'", 1)
  if (fault === 'crashes') return 1
  if (fault === 'signed out') {
    return fail(
      "Error: Authentication required. Please run 'agent login' first, or set CURSOR_API_KEY environment variable.",
      1,
    )
  }
  if (fault === 'out of quota') return outOfQuota()
  if (fault === 'hangs' || fault === 'hangs on') return hang(fault === 'hangs on')
  // The fault never changes, so this runs until the process is ended. Waiting for each write's
  // callback keeps unwritten output from piling up in memory and lets the timer of endWithoutHome
  // run.
  while (fault === 'floods') {
    await new Promise((ready) => process.stdout.write('x'.repeat(10_000), ready))
  }
  if (!options.has('--trust')) return say(UNTRUSTED)
  // Standard input is read only when no word was given, and then to its end, so the caller has to
  // close it.
  const task = words[0] ?? (await text(process.stdin))
  if (!task.trim()) return fail('Error: No prompt provided for print mode', 1)
  const isForced = options.has('--force') || options.has('-f')
  const folder = process.cwd()
  try {
    // The program works in the folder in which it was started.
    const job = { task, folder, mayRead: true, mayEdit: isForced, mayRun: isForced }
    const answer = await work({ program: 'cursor-agent', ...job, onStep() {} })
    // The program inherits the output streams, so a caller's pipe can stay open after the agent
    // has ended.
    if (fault === 'leaves programs') leaveProgram(folder)
    return say(answer)
  } catch (error) {
    // Thrown for 'runs out' after the changes were made, so they stay in the folder.
    if (error instanceof OutOfQuota) return outOfQuota()
    throw error
  }
}

function outOfQuota(): number {
  return fail("You've hit your usage limit. Your usage limits will reset when your monthly cycle ends.", 1)
}
