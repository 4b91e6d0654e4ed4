// The functions with which tests start and control the stand-ins. The application reads the addresses of the hosted services only
// once. So a test has to copy `gateway.environment` to process.env before it imports the modules that it tests.

import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { appendFileSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type AgentProgram, type Told, tell } from './agents/told.ts'
import { gatewayEnvironment, startGateway } from './gateway.ts'
import { deliver, type Mail, type NewMail } from './google/mailbox.ts'
import { saveSession } from './google/session.ts'
import { issueCode, issueRefreshToken } from './google/tokens.ts'
import { type GoogleTold, tellGoogle } from './google/told.ts'
import { inStandIn, writeWhole } from './local-service/data-folder.ts'
import { readEndpoint } from './local-service/endpoint.ts'
import type { StartArguments } from './local-service/recorder.ts'
import { hubEnvironment, startModelHub } from './model-hub.ts'
import type { AskedRequest, NextReply } from './scripting.ts'
import { accountFor, issueToken } from './tokens.ts'

/** A stand-in whose next answers a test can set, and whose requests it can read. */
interface Scripted {
  /** Sets a reply for the next matching request, or several of them. */
  next(reply: NextReply): Promise<void>
  /** Removes all replies that weren't used, and the recorded requests. */
  reset(): Promise<void>
  asked(path?: string): Promise<AskedRequest[]>
}

export interface TestGateway extends Scripted {
  url: string
  environment: Record<string, string>
  /** Sets the language model's next answer. With `having`, it is only given to a request that contains this text. */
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
  /** Sets the result of the next call of this tool. `failTool` lets the call fail. */
  answerTool(tool: string, result: unknown): Promise<void>
  failTool(tool: string, message: string): Promise<void>
  /** Starts a recording, as another program could do it. */
  startMeeting(wanted?: StartArguments): Promise<{ session_id: string }>
  /** Adds a sentence to the running meeting. The label is "mic" for the user, and "system" for the others in the call. */
  say(text: string, label?: string): Promise<void>
  /** Dictates some words, as soon as the application is listening. They are an unfinished sentence unless `isWhole`. */
  dictate(words: string, isWhole?: boolean): Promise<void>
  /** Ends the running dictation as if it had ended by itself. With a message, it ends with this error. */
  endDictation(message?: string): Promise<void>
  /** Ends the running meeting as if it had ended by itself. The reason is stored in its record. */
  endMeeting(reason: string): Promise<void>
  /** Lets the local service forget the running meeting. Its record still says that it is being recorded. */
  loseMeeting(): Promise<void>
  stop(): Promise<void>
}

export interface LocalServiceOptions {
  /** How many times as fast as in real time a meeting is played. */
  pace?: number
  /** The name of the conversation that is played in every meeting. With "none", only the test speaks. */
  conversation?: string
  gatewayUrl?: string
}

/** The user who is signed in if a test doesn't name another. */
export const MAYA = { name: 'Maya Lindqvist', email: 'maya@northpine.example' }

/** The folder with the stand-ins for the programs that come with Ombrel, such as the Google tool. */
export const STAND_IN_RESOURCES = join(import.meta.dirname, 'resources')

/** The environment variables with which the application finds the stand-ins for the coding agents, and no real ones. */
export const agentsEnvironment = {
  OMBREL_AGENTS: join(import.meta.dirname, 'agents', 'bin'),
  STAND_IN_STEP_MS: '0',
  // Otherwise, the agents would be asked to write summaries.
  OMBREL_FINALIZE_NO_CLI: '1',
}

// All stand-ins of a test process have the same secret, so that the test can also control a local service that the application
// has started.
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

/** A token as the gateway issues it after a sign-in. With a negative `livesMs`, it has already expired. */
export function tokenOf({ name, email } = MAYA, livesMs?: number): string {
  return issueToken(accountFor(name, email), livesMs)
}

/**
 * Sets the permissions that the helpers in resources/ report. The keys are "mic", "screen", "audio", "input" and "automation".
 */
export function setPermissions(words: Record<string, string>): void {
  const lines = Object.entries(words).map(([name, word]) => `${name}: ${word}\n`)
  writeWhole(inStandIn('permissions'), lines.join(''))
}

/** Tells the stand-in for a coding agent what it does from now on. Without `what`, it works as usual again. */
export function tellAgent(program: AgentProgram, what?: Told): void {
  tell(program, what)
}

/** Tells the stand-in for the Google tool what it does from now on. Without `what`, it works as usual again. */
export function tellGws(what?: GoogleTold): void {
  tellGoogle(what)
}

/** Does what the browser does after the user has agreed on Google's page, whose link the tool has printed. */
export async function agreeOnGooglePage(link: string, email: string): Promise<void> {
  const redirect = new URL(link).searchParams.get('redirect_uri')
  await fetch(`${redirect}/?${new URLSearchParams({ code: issueCode(email) })}`)
}

/**
 * Stores a sign-in in the configuration folder of the Google tool, as if the user had agreed in the browser to all that
 * can be done with mails and files.
 */
export function storeGoogleSession(folder: string, email: string): void {
  const scopes = ['gmail.modify', 'drive.file', 'calendar'].map(
    (name) => `https://www.googleapis.com/auth/${name}`,
  )
  saveSession({ email, scopes, refresh_token: issueRefreshToken(email) }, folder)
}

/** Puts a new mail into the user's mailbox at Google. */
export function deliverMail(me: string, mail: NewMail): Mail {
  return deliver(me, mail)
}

/** Lets a running helper print a line. */
export function helperPrints(helper: string, line: string): void {
  mkdirSync(inStandIn('.'), { recursive: true })
  appendFileSync(inStandIn(helper), `${line}\n`)
}

/** The environment variables with which the application starts the stand-in as its local service. */
export function localServiceEnvironment({
  pace = 1,
  conversation = '',
  gatewayUrl,
}: LocalServiceOptions = {}): Record<string, string> {
  return {
    OMBREL_DAEMON_BIN: program,
    OMBREL_LEAVE_APPS: '1',
    OMBREL_DAEMON_TITLE: `omb-${process.pid}`,
    OMBREL_STAND_IN_PACE: String(pace),
    OMBREL_STAND_IN_CONVERSATION: conversation,
    OMBREL_STAND_IN_SECRET: secret,
    OMBREL_STAND_IN_OWNER: String(process.pid),
    ...(gatewayUrl && { OMBREL_AI_GATEWAY_URL: gatewayUrl, OMBREL_VAULT_URL: gatewayUrl }),
  }
}

/** Starts a local service for the present home folder, and waits until it answers. */
export async function startLocalService(options: LocalServiceOptions = {}): Promise<TestLocalService> {
  const env = { ...process.env, ...localServiceEnvironment(options) }
  const child = spawn(program, ['--daemon'], { env, stdio: ['ignore', 'inherit', 'inherit'] })
  for (const end = Date.now() + START_MS; readEndpoint()?.pid !== child.pid; await wait(10)) {
    if (child.exitCode !== null || Date.now() > end) throw new Error('The local service did not start.')
  }
  return runningLocalService()
}

/** The local service that is running for the present home folder. The test or the application may have started it. */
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
        // This error means that the process has ended.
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
