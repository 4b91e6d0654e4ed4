// The stand-in for the Codex CLI.

import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { type Options, readArguments } from './arguments.ts'
import { hang, leaveProgram } from './leftover.ts'
import { fail, say } from './output.ts'
import { told } from './told.ts'
import { OutOfQuota, type Step, work } from './work.ts'

const OPTIONS: Options = {
  '--json': 0,
  '--skip-git-repo-check': 0,
  '--ephemeral': 0,
  '--ignore-rules': 0,
  '-C': 1,
  '--cd': 1,
  '-s': 1,
  '--sandbox': 1,
  '-c': 1,
  '--config': 1,
  '-m': 1,
  '--model': 1,
  '--color': 1,
}
const SANDBOXES = ['read-only', 'workspace-write', 'danger-full-access']
const QUOTA_MS = 2 * 60 * 60 * 1000

/** What the program says while it works: events with `--json`, and otherwise a log on the error output. */
interface Teller {
  began(task: string): void
  said(words: string): void
  called(step: Step): void
  failed(message: string): void
  answered(answer: string): void
}

export async function codex(args: string[]): Promise<number> {
  const { fault } = told('codex')
  if (fault === 'broken') return fail('Error: spawn ENOENT', 1)
  if (args[0] === '--version') return say('codex-cli 0.0.0 (stand-in)')
  if (args.join(' ') === 'login status') {
    // The real program also writes this to the error output.
    return fault === 'signed out' ? fail('Not logged in', 1) : fail('Logged in using ChatGPT', 0)
  }
  if (args[0] !== 'exec') return fail(`error: unrecognized subcommand '${args[0]}'`, 2)
  const { options, words, unknown } = readArguments(args.slice(1), OPTIONS)
  if (unknown) return fail(`error: unexpected argument '${unknown}' found`, 2)
  const last = (...names: string[]) => names.flatMap((name) => options.get(name) ?? []).at(-1)
  const sandbox = last('-s', '--sandbox') ?? 'read-only'
  if (!SANDBOXES.includes(sandbox))
    return fail(`error: invalid value '${sandbox}' for '--sandbox <SANDBOX_MODE>'`, 2)
  const folder = resolve(last('-C', '--cd') ?? '.')
  if (!existsSync(folder)) return fail('Error: No such file or directory (os error 2)', 1)

  // The real program reads its input even if the task is an argument.
  console.error('Reading additional input from stdin...')
  const input = await text(process.stdin)
  const task = words[0] && words[0] !== '-' ? words[0] : input
  if (!options.has('--skip-git-repo-check') && !isInRepository(folder)) {
    return fail('Not inside a trusted directory and --skip-git-repo-check was not specified.', 1)
  }

  const teller = options.has('--json') ? eventTeller(folder) : textTeller(folder, sandbox)
  teller.began(task)
  if (fault === 'crashes') return 101
  if (fault === 'signed out') {
    return stop(
      teller,
      'unexpected status 401 Unauthorized: Missing bearer or basic authentication in header',
    )
  }
  if (fault === 'out of quota') return stop(teller, quotaText())
  if (fault === 'outdated') {
    return stop(
      teller,
      "The 'gpt-5.9' model requires a newer version of Codex. Please upgrade to the latest app or CLI and try again.",
    )
  }
  if (fault === 'hangs' || fault === 'hangs on') return hang(fault === 'hangs on')
  while (fault === 'floods') {
    teller.called({ tool: 'command', on: 'ls -R', output: 'x'.repeat(10_000), exitCode: 0 })
    if (!options.has('--json')) console.log('x'.repeat(10_000))
    await new Promise((ready) => process.stdout.write('', ready))
  }
  try {
    const mayEdit = sandbox !== 'read-only'
    // Codex may run commands at each level. Its sandbox keeps them from writing.
    const job = { task, folder, mayRead: options.has('-C') || options.has('--cd'), mayEdit, mayRun: mayEdit }
    const answer = await work({ program: 'codex', ...job, onWords: teller.said, onStep: teller.called })
    if (fault === 'leaves programs') leaveProgram(folder)
    teller.answered(answer)
    return 0
  } catch (error) {
    if (error instanceof OutOfQuota) return stop(teller, quotaText())
    throw error
  }
}

function isInRepository(folder: string): boolean {
  return existsSync(join(folder, '.git')) || (dirname(folder) !== folder && isInRepository(dirname(folder)))
}

function quotaText(): string {
  const end = new Date(Date.now() + QUOTA_MS)
  const time = end.toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })
  return `You’ve hit your usage limit. Upgrade to Pro (https://chatgpt.com/explore/pro), visit https://chatgpt.com/settings/usage to purchase more credits or try again at ${time}.`
}

function stop(teller: Teller, message: string): number {
  teller.failed(message)
  return 1
}

function shellCall(folder: string, tool: Step['tool'], on: string): string {
  return `/bin/bash -lc '${tool === 'command' ? on : `cat ${relative(folder, on)}`}'`
}

function eventTeller(folder: string): Teller {
  const print = (event: object) => console.log(JSON.stringify(event))
  let count = 0
  const item = (fields: object) =>
    print({ type: 'item.completed', item: { id: `item_${count++}`, ...fields } })
  return {
    began() {
      print({ type: 'thread.started', thread_id: randomUUID() })
      print({ type: 'turn.started' })
    },
    said: (text) => item({ type: 'agent_message', text }),
    called({ tool, on, output = '', exitCode = 0 }) {
      if (tool === 'write' || tool === 'edit') {
        const changes = [{ path: on, kind: tool === 'write' ? 'add' : 'update' }]
        return item({ type: 'file_change', changes, status: 'completed' })
      }
      const command = shellCall(folder, tool, on)
      const fields = { type: 'command_execution', command }
      const id = `item_${count}`
      print({
        type: 'item.started',
        item: { id, ...fields, aggregated_output: '', exit_code: null, status: 'in_progress' },
      })
      const status = exitCode === 0 ? 'completed' : 'failed'
      item({ ...fields, aggregated_output: output, exit_code: exitCode, status })
    },
    failed(message) {
      print({ type: 'error', message })
      print({ type: 'turn.failed', error: { message } })
    },
    answered(answer) {
      item({ type: 'agent_message', text: answer })
      print({
        type: 'turn.completed',
        usage: { input_tokens: 20, cached_input_tokens: 0, output_tokens: 10 },
      })
    },
  }
}

function textTeller(folder: string, sandbox: string): Teller {
  return {
    began(task) {
      const lines = [`workdir: ${folder}`, 'model: gpt-5.6', 'approval: never', `sandbox: ${sandbox}`]
      console.error(
        ['OpenAI Codex v0.0.0 (stand-in)', '--------', ...lines, '--------', 'user', task].join('\n'),
      )
    },
    said: (words) => console.error(`codex\n${words}`),
    called: ({ tool, on, output = '' }) =>
      console.error(`exec\n${shellCall(folder, tool, on)} in ${folder}\n succeeded in 0ms:\n${output}`),
    // The real program writes an error that ends the turn twice.
    failed: (message) => console.error(`ERROR: ${message}\nERROR: ${message}`),
    answered(answer) {
      console.error(`codex\n${answer}\ntokens used\n30`)
      console.log(answer)
    },
  }
}
