import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesk } from '../../platform/desk/desk.ts'
import { useDesktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeProgram } from '../../testing/mac.ts'
import { gwsConfigDir } from './google-account.ts'
import { classifyFailure, forLog, gwsErrorCopy } from './gws-failures.ts'
import { runGws } from './gws-tool.ts'
import { setGoogleProxy } from './proxy.ts'

useFreshHome()

beforeEach(() => {
  useDesktop(createDesk())
  vi.stubEnv('OMBREL_RESOURCES', homedir())
})
afterEach(() => vi.unstubAllEnvs())

const toolIs = (script: string) => writeProgram(join(homedir(), 'bin', 'gws'), script)

test('the tool gets the folder of the account and the proxy, and no key of Ombrel; its output may come in pieces', async () => {
  setGoogleProxy('http://127.0.0.1:8080')
  vi.stubEnv('OMBREL_MODEL_KEY', 'secret')
  toolIs(`printf 'https://accounts.goo' >&2; printf '\\344\\270'; sleep 0.1; echo 'gle.com/o' >&2
    printf '\\255\\n'; echo "$HTTPS_PROXY $GOOGLE_WORKSPACE_CLI_CONFIG_DIR$OMBREL_MODEL_KEY"; exit 3`)
  const lines: string[] = []
  const result = await runGws([], { onLine: (line) => lines.push(line) })
  const said = `http://127.0.0.1:8080 ${gwsConfigDir()}`
  expect(result).toEqual({ code: 3, stdout: `中\n${said}\n`, stderr: 'https://accounts.google.com/o\n' })
  expect(lines.toSorted()).toEqual([said, 'https://accounts.google.com/o', '中'].toSorted())
})

test('a tool that hangs is ended with everything that it has started', async () => {
  toolIs('sleep 60 & echo begun; wait')
  const result = await runGws([], { timeoutMs: 300 })
  expect(result).toEqual({ code: -1, stdout: 'begun\n', stderr: '', failure: 'timeout' })
  expect(classifyFailure(result).kind).toBe('timeout')
})

test('a program that the tool has left running is not waited for', async () => {
  toolIs('sleep 5 & echo $!')
  const result = await runGws([], { timeoutMs: 3000 })
  expect(result).toMatchObject({ code: 0, stderr: '' })
  process.kill(Number(result.stdout))
})

test('a missing or broken tool is a result like any other', async () => {
  vi.stubEnv('OMBREL_RESOURCES', join(homedir(), 'none'))
  expect(classifyFailure(await runGws([])).kind).toBe('missing')
  vi.stubEnv('OMBREL_RESOURCES', homedir())
  mkdirSync(join(homedir(), 'bin', 'gws'), { recursive: true })
  expect(await runGws([])).toMatchObject({ code: -1, stderr: expect.stringContaining('EACCES') })
})

const refusal = (code: number, message: string) => JSON.stringify({ error: { code, message } })

test.each([
  [1, refusal(403, 'Request had insufficient authentication scopes.'), '', 'no-scope'],
  [1, refusal(403, 'Gmail API has not been used in project 1 before or it is disabled.'), '', 'api-off'],
  [1, refusal(403, 'The caller has no permission'), '', 'other'],
  [1, refusal(401, ''), '', 'expired'],
  [1, refusal(404, ''), '', 'not-found'],
  [2, '', '', 'expired'],
  [2, refusal(401, 'invalid_grant: network'), '', 'expired'],
  [2, '', 'Could not renew the token: dns error', 'network'],
  [2, refusal(401, 'Failed to get token: error sending request'), '', 'network'],
  [2, refusal(401, 'Failed to get token: error while setting token: No such file'), '', 'other'],
  [4, '', '', 'network'],
  [1, '', 'Connection reset by peer', 'network'],
  [1, 'nonsense', '', 'other'],
])('exit code %i with %s %s is sorted as %s', (code, stdout, stderr, kind) => {
  expect(classifyFailure({ code, stdout, stderr }).kind).toBe(kind)
})

test('the link that the tool prints says nothing about why a sign-in has failed', () => {
  const stderr = 'Open https://accounts.google.com/o/oauth2/auth?redirect_uri=http%3A%2F%2Flocalhost&scope=a'
  const why = (message: string) => gwsErrorCopy({ code: 1, stdout: refusal(403, message), stderr })
  expect(why('access_denied')).toContain('cancelled on the Google page')
  expect(why('redirect_uri_mismatch')).toContain('not a "Desktop app" type')
  expect(why('Internal error')).toContain("Couldn't finish connecting")
})

test('nothing that opens an account reaches the log', () => {
  const secrets = ['ya29.a0Af-x', '1//0g-y', '4/0Ad-z', 'GOCSPX-s', 'plain-secret', 'opaque', 'pass']
  const said = `token ya29.a0Af-x\n{"refresh_token": "1//0g-y", "client_secret":"plain-secret"} code=4/0Ad-z GOCSPX-s Authorization: Bearer opaque, proxy http://maya:pass@proxy.example:80 {"code": 403}`
  const logged = forLog(said)
  for (const secret of secrets) expect(logged).not.toContain(secret)
  expect(logged).toMatch(/@proxy\.example:80 \{"code": 403\}$/)
})
