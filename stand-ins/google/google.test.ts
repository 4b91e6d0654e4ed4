import { type ChildProcess, spawn } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { afterEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../src/testing/fresh-home.ts'
import { agreeOnGooglePage, deliverMail, tellGws } from '../testing.ts'

useFreshHome()
afterEach(() => vi.unstubAllEnvs())

const program = join(import.meta.dirname, '..', 'resources', 'bin', 'gws')
const folder = () => join(homedir(), 'gws')

function start(...given: string[]): ChildProcess {
  const env = { ...process.env, GOOGLE_WORKSPACE_CLI_CONFIG_DIR: folder() }
  return spawn(program, given, { env, stdio: ['ignore', 'pipe', 'pipe'] })
}

async function run(...given: string[]) {
  const tool = start(...given)
  const ended = new Promise<number | null>((resolve) => tool.on('close', resolve))
  const output = await text(tool.stdout!)
  return { code: await ended, answer: output && JSON.parse(output) }
}

async function signIn(scopes: string) {
  mkdirSync(folder(), { recursive: true })
  const client = { client_id: '1-a.apps.googleusercontent.com', client_secret: 'secret' }
  writeFileSync(join(folder(), 'client_secret.json'), JSON.stringify({ installed: client }))
  const tool = start('auth', 'login', '--scopes', scopes)
  const ended = new Promise<number | null>((resolve) => tool.on('close', resolve))
  const link = await new Promise<string>((resolve) => {
    tool.stderr!.on('data', (chunk) => {
      const [found] = /https?:\S+/.exec(String(chunk)) ?? []
      if (found) resolve(found)
    })
  })
  await agreeOnGooglePage(link, 'maya@gmail.example')
  expect(await ended).toBe(0)
}

const threads = (q: string) =>
  run(
    'gmail',
    'users',
    'threads',
    'list',
    '--params',
    JSON.stringify({ userId: 'me', q }),
    '--format',
    'json',
  )

test('somebody who has signed in by browser can read what they have allowed', async () => {
  expect(await run('gmail', 'users', 'getProfile')).toMatchObject({
    code: 2,
    answer: { error: { code: 401 } },
  })
  await signIn('https://www.googleapis.com/auth/gmail.readonly')
  expect((await run('gmail', 'users', 'getProfile')).answer).toEqual({ emailAddress: 'maya@gmail.example' })
  const { answer } = await threads('in:inbox is:unread -category:promotions')
  expect(answer.threads).toHaveLength(1)
  deliverMail('maya@gmail.example', { from: 'Ana', to: 'Maya', subject: 'New', text: 'Hello' })
  expect((await threads('subject:new')).answer.threads).toHaveLength(1)
  const params = JSON.stringify({ userId: 'me', id: answer.threads[0].id, format: 'full' })
  const thread = (await run('gmail', 'users', 'threads', 'get', '--params', params)).answer
  expect(thread.messages.map(({ labelIds }: { labelIds: string[] }) => labelIds[0])).toEqual([
    'INBOX',
    'SENT',
    'INBOX',
  ])
  expect(await run('calendar', 'calendarList', 'list')).toMatchObject({
    code: 1,
    answer: { error: { code: 403 } },
  })
})

test('a fault holds until the tool is told otherwise', async () => {
  await signIn('https://www.googleapis.com/auth/gmail.readonly')
  tellGws({ fault: 'no network', service: 'gmail' })
  const profile = () => run('gmail', 'users', 'getProfile')
  expect(await profile()).toMatchObject({ code: 2, answer: { error: { code: 401 } } })
  tellGws()
  expect(await profile()).toMatchObject({ code: 0 })
  // The tool has an access token now.
  tellGws({ fault: 'no network', service: 'gmail' })
  expect(await profile()).toMatchObject({ code: 4 })
})

test('the assistant answers a mail with the skill, which needs the sign-in', async () => {
  const { callSkill } = await import('../local-service/skills/all.ts')
  const run = (given: Record<string, unknown>) => callSkill('gws', 'run', { service: 'gmail', ...given })
  await expect(run({ helper: '+triage' })).rejects.toThrow("isn't connected")
  await signIn('https://www.googleapis.com/auth/gmail.readonly')
  vi.stubEnv('GOOGLE_WORKSPACE_CLI_CONFIG_DIR', folder())
  const { messages } = (await run({ helper: '+triage' })) as { messages: { id: string; from: string }[] }
  expect(messages.map(({ from }) => from.split(' ')[0])).toEqual(['Ines'])
  await run({ helper: '+reply', flags: { message_id: messages[0]!.id, body: 'Saturday is fine.' } })
  const sent = await threads('in:sent newer_than:1d "Saturday is fine"')
  expect(sent.answer.threads).toHaveLength(1)
  expect((await threads('is:unread')).answer.threads).toHaveLength(0)
  tellGws({ version: '0.16' })
  await expect(run({ helper: '+draft' })).rejects.toThrow('There is no helper')
})
