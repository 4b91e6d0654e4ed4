// Tests the files that the desk keeps in the data folder, and how its process starts again.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, statSync, writeFileSync } from 'node:fs'
import { createServer as createWebServer } from 'node:http'
import { createServer } from 'node:net'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { listen } from '../../testing/listen.ts'
import { createDesk } from './desk.ts'
import { rememberPlace, runningLink } from './server/desk-place.ts'

useFreshHome()

test('only one instance runs for each home folder, and it receives the command line of a second start', async () => {
  const first = createDesk()
  const second = createDesk()
  const heard = vi.fn()
  first.on('second-instance', heard)
  expect(first.application.takeSingleInstanceLock()).toBe(true)
  expect(second.application.takeSingleInstanceLock()).toBe(false)
  await vi.waitFor(() => expect(heard).toHaveBeenCalledWith(process.argv))

  first.application.releaseSingleInstanceLock()
  expect(second.application.takeSingleInstanceLock()).toBe(true)
  second.close()
})

test('a second start while Ombrel is still opening gets the link of this run, not of the last one', async () => {
  const ended = spawn(process.execPath, ['--version'], { stdio: 'ignore' })
  await once(ended, 'exit')
  const folder = join(homedir(), '.ombrel', 'desk')
  mkdirSync(folder, { recursive: true })
  const last = { port: 4000, secret: 'last', process: ended.pid }
  writeFileSync(join(folder, 'place.json'), JSON.stringify(last))
  const link = runningLink()
  await wait(100)
  rememberPlace({ port: 4000, secret: 'this' })
  expect(await link).toBe('http://127.0.0.1:4000/?key=this')
})

test('a command line file that is empty after a power cut does not prevent a start', () => {
  const starts = join(homedir(), '.ombrel', 'desk', 'starts')
  mkdirSync(starts, { recursive: true })
  writeFileSync(join(starts, '1.json'), '')
  const desk = createDesk()
  expect(desk.application.takeSingleInstanceLock()).toBe(true)
  desk.close()
})

test('the keychain can open what it has sealed, unless it was changed', () => {
  const { keychain } = createDesk()
  const sealed = keychain.seal('钥匙 and key')
  expect(Buffer.from(sealed).toString()).not.toContain('key')
  expect(keychain.unseal(sealed)).toBe('钥匙 and key')
  expect(statSync(join(homedir(), '.ombrel', 'desk', 'keychain.key')).mode & 0o777).toBe(0o600)

  sealed[sealed.length - 1]! ^= 1
  expect(() => keychain.unseal(sealed)).toThrow()

  // After a power cut, the key may be an empty file.
  writeFileSync(join(homedir(), '.ombrel', 'desk', 'keychain.key'), '')
  expect(keychain.unseal(keychain.seal('new'))).toBe('new')
})

const PROGRAM = `
  import { createDesk } from ${JSON.stringify(join(import.meta.dirname, 'desk.ts'))}
  const desk = createDesk({ ownsProcess: true })
  console.log(await desk.listen(), process.pid)
  process.once('exit', () => console.log('tidied up'))
  process.stdin.once('data', (order) => {
    if (String(order) === 'again') desk.application.relaunch()
    desk.application.quit()
  })`

/** Starts a desk in another process. */
function startProcess() {
  const core = spawn(process.execPath, ['--input-type=module', '-e', PROGRAM])
  let output = ''
  core.stdout.on('data', (chunk) => {
    output += chunk
  })
  const place = (line: string) => {
    const { port, searchParams } = new URL(line.split(' ')[0]!)
    return { port: Number(port), key: searchParams.get('key')! }
  }
  return {
    pid: core.pid,
    order: (order: 'again' | 'quit') => core.stdin.write(order),
    lines: (count: number) =>
      vi.waitFor(() => {
        const found = output.trimEnd().split('\n')
        expect(found).toHaveLength(count)
        expect(found[0]).toMatch(/key=/)
        return found
      }),
    place,
    async end() {
      core.stdin.write('quit')
      expect(await new Promise((ended) => core.on('exit', ended))).toBe(0)
    },
  }
}

test('tidies up and starts again in the same process at the same port', async () => {
  const core = startProcess()
  const [before] = await core.lines(1)
  core.order('again')
  const [, tidiedUp, after] = await core.lines(3)
  expect(tidiedUp).toBe('tidied up')
  expect(after).toMatch(new RegExp(` ${core.pid}$`))
  expect(core.place(after!).port).toBe(core.place(before!).port)
  await core.end()
})

test('each start has a new key, except after a restart, whose key the open page was told before', async () => {
  const remembered = join(homedir(), '.ombrel', 'desk', 'place.json')
  const placeOfStart = async () => {
    const core = startProcess()
    const [line] = await core.lines(1)
    await core.end()
    return core.place(line!)
  }
  const { port, key } = await placeOfStart()
  const told = JSON.stringify({ port, secret: key, nextSecret: 'told' })
  writeFileSync(remembered, told)
  expect(await placeOfStart()).toEqual({ port, key: 'told' })
  const next = await placeOfStart()
  expect(next.port).toBe(port)
  expect([key, 'told']).not.toContain(next.key)

  // Another program that has taken the port hears what the open page asks, and must not get the answer at the new port.
  writeFileSync(remembered, told)
  const stranger = createServer().listen(port, '127.0.0.1')
  await once(stranger, 'listening')
  const elsewhere = await placeOfStart()
  expect(elsewhere.port).not.toBe(port)
  expect(elsewhere.key).not.toBe('told')
  stranger.close()
})

test('a request is sent through the given proxy', async () => {
  const proxy = createWebServer((request, response) => {
    request.on('data', (chunk) => response.end(`${request.method} ${request.url} ${chunk}`))
  })
  const { fetchThrough } = createDesk()
  const address = await listen(proxy)
  const answer = await fetchThrough(address, 'http://google.example/token', { method: 'POST', body: 'a=b' })
  expect(await answer.text()).toBe('POST http://google.example/token a=b')
  proxy.close()
})
