import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { appendFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { inStandIn, writeWhole } from './daemon/data-folder.ts'
import { readEndpoint } from './daemon/endpoint.ts'
import type { StartArguments } from './daemon/recorder.ts'
import { gatewayEnvironment, startGateway } from './gateway.ts'
import { hubEnvironment, startModelHub } from './model-hub.ts'
import type { AskedRequest, NextReply } from './scripting.ts'
import { accountFor, issueToken } from './tokens.ts'

// What tests use of the stand-ins. Addresses of hosted services are read once by the application, so a test sets
// `gateway.environment` on process.env before it imports the modules that it tests.

/** Tells a stand-in what comes next and reads what it was asked. */
interface Scripted {
  /** The next matching requests get this reply instead of the ordinary one. */
  next(reply: NextReply): Promise<void>
  /** Takes back every reply that was not used and forgets what was asked. */
  reset(): Promise<void>
  asked(path?: string): Promise<AskedRequest[]>
}

export interface TestGateway extends Scripted {
  url: string
  environment: Record<string, string>
  /** The next model call (only one whose messages hold `having`, when given) is answered with this text. */
  say(content: string, having?: string, more?: Partial<NextReply>): Promise<void>
  close(): Promise<void>
}

export interface TestHub extends Scripted {
  url: string
  environment: Record<string, string>
  close(): Promise<void>
}

export interface TestLocalService extends Scripted {
  pid: number
  url: string
  token: string
  /** Signs somebody in without the browser. */
  signIn(who?: { name: string; email: string }): Promise<void>
  /** Answers the next call of this tool with the result, or with a failure. */
  answerTool(tool: string, result: unknown): Promise<void>
  failTool(tool: string, message: string): Promise<void>
  /** Asks for a recording as another program does that knows the service. */
  startMeeting(wanted?: StartArguments): Promise<{ session_id: string }>
  /** Puts a sentence into the running meeting; "mic" is the user, "system" the far side. */
  say(text: string, label?: string): Promise<void>
  /** Says words into the running dictation, once its text is being followed; they may be half a sentence. */
  dictate(words: string, isWhole?: boolean): Promise<void>
  /** Ends the running dictation as if by itself; with a message, because something broke. */
  endDictation(message?: string): Promise<void>
  /** Ends the running meeting as if by itself, with the reason that its record then gives. */
  endMeeting(reason: string): Promise<void>
  /** Forgets the running meeting, whose record goes on saying that it runs. */
  loseMeeting(): Promise<void>
  stop(): Promise<void>
}

export interface LocalServiceOptions {
  /** How much faster than real time a meeting runs. */
  pace?: number
  /** The file in conversations/ that every meeting plays; "none" for one in which only the test speaks. */
  conversation?: string
  gatewayUrl?: string
}

/** Who is signed in unless a test names somebody else. */
export const MAYA = { name: 'Maya Lindqvist', email: 'maya@northpine.example' }

// One secret a test process: the service that the application starts by itself then knows it too.
const secret = randomUUID()
const START_MS = 30_000
const program = join(import.meta.dirname, 'ombrel-daemon')

export async function testGateway(): Promise<TestGateway> {
  const { url, close } = await startGateway({ secret })
  const scripted = script(controlOf(url))
  return {
    ...scripted,
    url,
    environment: gatewayEnvironment(url),
    say: (content, having, more) =>
      scripted.next({
        ...more,
        path: '/v1/',
        having: having ?? '"messages"',
        json: { choices: [{ message: { role: 'assistant', content }, finish_reason: 'stop' }] },
      }),
    close,
  }
}

export async function testModelHub(): Promise<TestHub> {
  const { url, close } = await startModelHub({ secret })
  return { ...script(controlOf(url)), url, environment: hubEnvironment(url), close }
}

/** A token as the gateway issues it after a sign-in; one that has ended with a negative life. */
export function tokenOf({ name, email } = MAYA, livesMs?: number): string {
  return issueToken(accountFor(name, email), livesMs)
}

/** What the helpers in resources/ answer for: "mic", "screen", "audio", "input" and "automation". */
export function setPermissions(words: Record<string, string>): void {
  const lines = Object.entries(words).map(([name, word]) => `${name}: ${word}\n`)
  writeWhole(inStandIn('permissions'), lines.join(''))
}

/** Lets a helper that runs until it is ended print a line. */
export function helperPrints(helper: string, line: string): void {
  mkdirSync(inStandIn('.'), { recursive: true })
  appendFileSync(inStandIn(helper), `${line}\n`)
}

/** The environment in which the application under test starts the stand-in as its local service. */
export function localServiceEnvironment({
  pace = 1,
  conversation = '',
  gatewayUrl,
}: LocalServiceOptions = {}): Record<string, string> {
  return {
    OMBREL_DAEMON_BIN: program,
    OMBREL_DAEMON_TITLE: `omb-${process.pid}`,
    OMBREL_STAND_IN_PACE: String(pace),
    OMBREL_STAND_IN_CONVERSATION: conversation,
    OMBREL_STAND_IN_SECRET: secret,
    OMBREL_STAND_IN_OWNER: String(process.pid),
    ...(gatewayUrl && { OMBREL_AI_GATEWAY_URL: gatewayUrl, OMBREL_VAULT_URL: gatewayUrl }),
  }
}

/** Starts a local service for the present home folder and waits until it serves. */
export async function startLocalService(options: LocalServiceOptions = {}): Promise<TestLocalService> {
  const env = { ...process.env, ...localServiceEnvironment(options) }
  const child = spawn(program, ['--daemon'], { env, stdio: ['ignore', 'inherit', 'inherit'] })
  for (const end = Date.now() + START_MS; readEndpoint()?.pid !== child.pid; await wait(10)) {
    if (child.exitCode !== null || Date.now() > end) throw new Error('The local service did not start.')
  }
  return runningLocalService()
}

/** The service that serves the present home folder, whoever started it. */
export function runningLocalService(): TestLocalService {
  const endpoint = readEndpoint()
  if (!endpoint) throw new Error('No local service runs for this home folder.')
  const { origin } = new URL(endpoint.http.url)
  const control = controlOf(origin)
  const scripted = script(control)
  const replyToTool = (tool: string, result: unknown) =>
    scripted.next({ path: '/mcp', having: `"${tool}"`, json: { jsonrpc: '2.0', id: 0, result } })
  const post = (path: string, body: unknown) =>
    fetch(origin + path, {
      method: 'POST',
      headers: { Authorization: `Bearer ${endpoint.http.token}` },
      body: JSON.stringify(body),
    })
  return {
    ...scripted,
    pid: endpoint.pid,
    url: origin,
    token: endpoint.http.token,
    async signIn(who) {
      const token = tokenOf(who)
      await post('/v1/auth/session', { token, refresh_token: token })
    },
    async startMeeting(wanted = {}) {
      const call = { skill_id: 'note-taker', tool_name: 'start_session', arguments: wanted }
      const params = { name: 'ombrel__call', arguments: call }
      const answer = await post('/mcp', { jsonrpc: '2.0', id: 1, method: 'tools/call', params })
      const { result } = (await answer.json()) as { result: { content: { text: string }[] } }
      return JSON.parse(result.content[0]!.text)
    },
    answerTool: (tool, result) =>
      replyToTool(tool, { content: [{ type: 'text', text: JSON.stringify(result) }] }),
    failTool: (tool, message) =>
      replyToTool(tool, { content: [{ type: 'text', text: message }], isError: true }),
    say: (text, label) => control('POST', 'say', { text, label }),
    async dictate(text, isWhole = true) {
      while (!(await control<{ isFollowed: boolean }>('GET', 'dictation')).isFollowed) await wait(10)
      await control('POST', 'dictate', { text, isWhole })
    },
    endDictation: (message) => control('POST', 'end-dictation', { message }),
    endMeeting: (reason) => control('POST', 'end', { reason }),
    loseMeeting: () => control('POST', 'lose'),
    async stop() {
      try {
        process.kill(endpoint.pid)
        for (;;) {
          await wait(10)
          process.kill(endpoint.pid, 0)
        }
      } catch {
        // It has ended.
      }
    },
  }
}

type Control = <Answer>(method: string, path: string, body?: unknown) => Promise<Answer>

function controlOf(origin: string): Control {
  return async (method, path, body) => {
    const answer = await fetch(`${origin}/stand-in/${path}`, {
      method,
      headers: { 'X-Stand-In-Secret': secret, 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    })
    if (!answer.ok) throw new Error(`The stand-in answered ${answer.status}: ${await answer.text()}`)
    return answer.json() as never
  }
}

function script(control: Control): Scripted {
  return {
    next: (reply) => control('POST', 'next', reply),
    async reset() {
      await control('DELETE', 'next')
      await control('DELETE', 'asked')
    },
    asked: (path = '') => control('GET', `asked?path=${encodeURIComponent(path)}`),
  }
}
