// Runs the command of a tool server and talks to it through its standard input and output, one message a line.

import { type ChildProcess, spawn } from 'node:child_process'
import { homedir } from 'node:os'
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js'
import type { JSONRPCMessage } from '@modelcontextprotocol/sdk/types.js'
import { isRecord, parsedJson } from '../../shared/untrusted.ts'
import { fromHome } from '../foundation/home-paths.ts'
import { inheritedVariables } from '../foundation/system/inherited-variables.ts'
import { tieToOmbrel } from '../foundation/system/lifeline.ts'
import { spawnPath } from '../foundation/system/search-path.ts'
import { signalGroup } from '../foundation/system/signal-group.ts'
import { floodLimit, valueCounter } from './flood-limit.ts'
import type { McpServerConfig } from './server-list.ts'
import { secretsOf, withoutSecrets } from './server-secrets.ts'

export interface CommandTransport extends Transport {
  /** The last lines that the program has written about itself. */
  lastWords(): string
}

const MOST_ERRORS = 2000
const MOST_LAST_LINES = 4
/** A server may still be storing something when its input closes. */
const GRACE_MS = 2000
/** The last output may arrive only after the event that the program has ended. */
const DRAIN_MS = 400
/** For this long, a server that writes about itself without end has to wait after each piece. */
const BETWEEN_ERRORS_MS = 10
const LINE_BREAK = 10

export async function commandTransport(cfg: McpServerConfig): Promise<CommandTransport> {
  const env = { ...inheritedVariables(), PATH: await spawnPath(), ...cfg.env }
  const secrets = secretsOf(cfg)
  const limit = floodLimit(() => signalGroup(child?.pid, 'SIGKILL'))
  const countValues = valueCounter()
  let child: ChildProcess | undefined
  let errors = ''
  let ended: Promise<void> | undefined
  let unfinished: Buffer[] = []

  function read(chunk: Buffer): void {
    if (!limit.allows(chunk.length, countValues(chunk))) return
    let start = 0
    for (let end = chunk.indexOf(LINE_BREAK); end >= 0; end = chunk.indexOf(LINE_BREAK, start)) {
      const line = Buffer.concat([...unfinished, chunk.subarray(start, end)]).toString('utf8')
      unfinished = []
      start = end + 1
      // Some programs also greet people here. Such lines aren't messages.
      const message = parsedJson(line)
      if (isRecord(message) && message.jsonrpc) transport.onmessage?.(message as unknown as JSONRPCMessage)
      if (!limit.allows(0)) return
    }
    if (start < chunk.length) unfinished.push(chunk.subarray(start))
  }

  const transport: CommandTransport = {
    start() {
      const { promise, resolve, reject } = Promise.withResolvers<void>()
      const [program = '', ...args] = [cfg.command ?? '', ...(cfg.args ?? [])].map(fromHome)
      const started = spawn(program, args, { cwd: homedir(), env, detached: true, stdio: 'pipe' })
      child = started
      started.once('spawn', resolve)
      started.once('error', reject)
      started.stdin.on('error', () => {})
      started.stdout.on('data', (chunk: Buffer) => {
        read(chunk)
        // Others get their turn even while a server sends as much as it can.
        started.stdout.pause()
        setImmediate(() => started.stdout.resume())
      })
      started.stderr.setEncoding('utf8').on('data', (text: string) => {
        // Nobody would recognise half of a secret later.
        errors = lastPart(withoutSecrets(errors + text, secrets))
        started.stderr.pause()
        setTimeout(() => started.stderr.resume(), BETWEEN_ERRORS_MS)
      })
      if (started.pid) ended = whenEnded(started, started.pid).finally(() => transport.onclose?.())
      return promise
    },
    async send(message) {
      if (!child?.stdin?.writable) throw new Error('Not connected')
      child.stdin.write(`${JSON.stringify(message)}\n`)
    },
    async close() {
      if (!child?.pid || !ended) return
      child.stdin?.end()
      const group = child.pid
      const timers = [
        setTimeout(() => signalGroup(group, 'SIGTERM'), GRACE_MS),
        setTimeout(() => signalGroup(group, 'SIGKILL'), 2 * GRACE_MS),
      ]
      await ended
      for (const timer of timers) clearTimeout(timer)
    },
    lastWords: () =>
      errors
        .split('\n')
        .map((line) => line.trim())
        .filter(Boolean)
        .slice(-MOST_LAST_LINES)
        .join(' · '),
  }
  return limit.watch(transport)
}

/** Resolves once the program has ended, and ends what it has left running. */
function whenEnded(child: ChildProcess, group: number): Promise<void> {
  const lifeline = tieToOmbrel(group, GRACE_MS / 1000)
  return new Promise((resolve) => {
    child.once('exit', () => {
      // A program that has left the group may keep the pipes open.
      setTimeout(resolve, DRAIN_MS)
      if (!signalGroup(group, 'SIGTERM')) return lifeline.release()
      setTimeout(() => {
        signalGroup(group, 'SIGKILL')
        lifeline.release()
      }, GRACE_MS)
    })
    child.once('close', () => resolve())
  })
}

/** Cuts a long text at the beginning, and there at a whole line. */
function lastPart(text: string): string {
  return text.length <= MOST_ERRORS ? text : text.slice(-MOST_ERRORS).replace(/^[^\n]*\n/, '')
}
