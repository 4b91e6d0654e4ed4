// The stand-in for Claude Code.

import { randomUUID } from 'node:crypto'
import { text } from 'node:stream/consumers'
import { type Options, readArguments } from './arguments.ts'
import { hang, leaveProgram } from './leftover.ts'
import { fail, say } from './output.ts'
import { told } from './told.ts'
import { OutOfQuota, type Step, work } from './work.ts'

const OPTIONS: Options = {
  '-p': 0,
  '--print': 0,
  '--verbose': 0,
  '--include-partial-messages': 0,
  '--strict-mcp-config': 0,
  '--disable-slash-commands': 0,
  '--no-session-persistence': 0,
  '--output-format': 1,
  '--setting-sources': 1,
  '--settings': 1,
  '--permission-mode': 1,
  '--model': 1,
  '--system-prompt': 1,
  '--add-dir': 'many',
  '--mcp-config': 'many',
  '--tools': 'many',
  '--allowedTools': 'many',
  '--disallowedTools': 'many',
}
const QUOTA_MS = 2 * 60 * 60 * 1000

const print = (event: object) =>
  console.log(JSON.stringify({ ...event, session_id: session, uuid: randomUUID() }))
const session = randomUUID()

export async function claude(args: string[]): Promise<number> {
  const { fault } = told('claude')
  if (fault === 'broken') return fail('dyld: Library not loaded', 134)
  if (args[0] === '--version') return say('0.0.0 (stand-in for Claude Code)')
  if (args.join(' ') === 'auth status') {
    const loggedIn = fault !== 'signed out'
    console.log(JSON.stringify({ loggedIn, authMethod: loggedIn ? 'claude.ai' : 'none' }, null, 2))
    return loggedIn ? 0 : 1
  }
  const { options, words, unknown } = readArguments(args, OPTIONS)
  if (unknown) return fail(`error: unknown option '${unknown}'`, 1)
  if (!options.has('-p') && !options.has('--print')) return fail('Run `claude -p` with a task.', 1)
  const task = words[0] ?? (await text(process.stdin))
  if (!task.trim()) {
    return fail(
      'Error: Input must be provided either through stdin or as a prompt argument when using --print',
      1,
    )
  }
  // A program that reads words of others has no tools. The stand-in understands no words.
  const isReader = options.get('--tools')?.[0] === ''

  print({ type: 'system', subtype: 'init', cwd: process.cwd(), tools: [], mcp_servers: [] })
  if (fault === 'crashes') return 139
  if (fault === 'signed out') return stop('Not logged in · Please run /login', 'no_credential')
  if (fault === 'out of quota') return outOfQuota()
  if (fault === 'outdated') {
    return stop('API Error: 400 version 2.9.0 or newer is required to use this model. Run `claude update`.')
  }
  if (fault === 'hangs' || fault === 'hangs on') return hang(fault === 'hangs on')
  // The real program holds its answer back until its helpers have ended, or it has to end itself.
  if (fault === 'uses helpers' && !process.env.CLAUDE_CODE_DISABLE_BACKGROUND_TASKS) {
    process.once('SIGTERM', () => process.exit(succeed('My helpers are at work.')))
    return hang(false)
  }
  while (fault === 'floods') {
    print(called({ tool: 'command', on: 'ls -R' }, 'toolu_1'))
    if (!process.stdout.write('')) await new Promise((ready) => process.stdout.once('drain', ready))
  }
  if (isReader) {
    const { answer = '{"loops":[],"resolved":[]}', answers = {} } = told('claude')
    const words = Object.keys(answers).find((words) => task.includes(words))
    return succeed(words === undefined ? answer : answers[words]!)
  }

  const rules = options.get('--allowedTools') ?? []
  const denied = options.get('--disallowedTools') ?? []
  const folder = process.cwd()
  // A rule "Write" alone doesn't let the real program write. Two slashes stand for the root of the disk.
  const allows = (tool: string) =>
    !denied.includes(tool) &&
    rules.some((rule) => rule === tool || rule.replace(/\/+/g, '/') === `${tool}(${folder}/**)`)
  try {
    const answer = await work({
      program: 'claude',
      task,
      folder,
      mayRead: options.has('--add-dir') || allows('Read'),
      mayEdit: allows('Edit'),
      mayRun:
        !denied.includes('Bash') && rules.some((rule) => rule === 'Bash' || rule.startsWith('Bash(npm test')),
      onWords: write,
      onStep: (step) => {
        const id = `toolu_${randomUUID()}`
        print(called(step, id))
        print(ended(step, id))
      },
    })
    if (fault === 'leaves programs') leaveProgram(folder)
    return succeed(answer)
  } catch (error) {
    if (error instanceof OutOfQuota) return outOfQuota()
    throw error
  }
}

function called({ tool, on }: Step, id: string): object {
  const name = { read: 'Read', write: 'Write', edit: 'Edit', command: 'Bash' }[tool]
  const input = tool === 'command' ? { command: on, description: 'Runs a command' } : { file_path: on }
  const content = [{ type: 'tool_use', id, name, input }]
  return { type: 'assistant', message: { type: 'message', role: 'assistant', content } }
}

function ended({ output = '', exitCode = 0 }: Step, id: string): object {
  const result =
    exitCode === 0 ? { content: output || 'Done.' } : { content: `Exit code ${exitCode}\n${output}` }
  const content = [{ type: 'tool_result', tool_use_id: id, is_error: exitCode !== 0, ...result }]
  return { type: 'user', message: { role: 'user', content } }
}

function outOfQuota(): number {
  const resetsAt = Math.floor((Date.now() + QUOTA_MS) / 1000)
  const limit = { status: 'rejected', resetsAt, rateLimitType: 'five_hour', isUsingOverage: false }
  print({ type: 'rate_limit_event', rate_limit_info: limit })
  const time = new Date(resetsAt * 1000).toLocaleTimeString('en-US', { hour: 'numeric', minute: '2-digit' })
  return stop(
    `You've hit your 5-hour limit · resets ${time.replace(/\s/, '').toLowerCase()}`,
    'usage_limit_reached',
  )
}

/** Errors of the account and of the network count as the answer, with a mark. */
function stop(message: string, reason = 'invalid_request'): number {
  const content = [{ type: 'text', text: message }]
  print({
    type: 'assistant',
    message: { model: '<synthetic>', role: 'assistant', content },
    api_error: reason,
  })
  print({
    type: 'result',
    subtype: 'success',
    is_error: true,
    result: message,
    api_error: reason,
    num_turns: 1,
  })
  return 1
}

/** The real program prints a message in pieces, if it is asked to, and then as a whole. */
function write(text: string): void {
  const piece = (event: object) => print({ type: 'stream_event', event, parent_tool_use_id: null })
  if (process.argv.includes('--include-partial-messages')) {
    piece({ type: 'content_block_start', index: 0, content_block: { type: 'text', text: '' } })
    for (const word of text.split(/(?<= )/)) {
      piece({ type: 'content_block_delta', index: 0, delta: { type: 'text_delta', text: word } })
    }
    piece({ type: 'content_block_stop', index: 0 })
  }
  const content = [{ type: 'text', text }]
  print({ type: 'assistant', message: { type: 'message', role: 'assistant', content } })
}

function succeed(answer: string): number {
  write(answer)
  print({ type: 'result', subtype: 'success', is_error: false, result: answer, num_turns: 2 })
  return 0
}
