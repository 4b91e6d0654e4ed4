// What the desk keeps in the data folder, and how its process starts again.

import { spawn } from 'node:child_process'
import { mkdirSync, statSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { createDesk } from './desk.ts'

useFreshHome()

test('one instance runs for each home folder, and hears how it was started again', async () => {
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

test('a start whose command line was lost in a power cut keeps nobody from starting', () => {
  const starts = join(homedir(), '.ombrel', 'desk', 'starts')
  mkdirSync(starts, { recursive: true })
  writeFileSync(join(starts, '1.json'), '')
  const desk = createDesk()
  expect(desk.application.takeSingleInstanceLock()).toBe(true)
  desk.close()
})

test('what the keychain sealed opens again, unless it was changed', () => {
  const { keychain } = createDesk()
  const sealed = keychain.seal('钥匙 and key')
  expect(Buffer.from(sealed).toString()).not.toContain('key')
  expect(keychain.unseal(sealed)).toBe('钥匙 and key')
  expect(statSync(join(homedir(), '.ombrel', 'desk', 'keychain.key')).mode & 0o777).toBe(0o600)

  sealed[sealed.length - 1]! ^= 1
  expect(() => keychain.unseal(sealed)).toThrow()
})

test('tidies up and starts again in the same process at the same address', async () => {
  const program = `
    import { createDesk } from ${JSON.stringify(join(import.meta.dirname, 'desk.ts'))}
    const desk = createDesk({ ownsProcess: true })
    console.log(await desk.listen(), process.pid)
    process.once('exit', () => console.log('tidied up'))
    process.stdin.once('data', (order) => {
      if (String(order) === 'again') desk.application.relaunch()
      desk.application.quit()
    })`
  const core = spawn(process.execPath, ['--input-type=module', '-e', program])
  let output = ''
  core.stdout.on('data', (chunk) => {
    output += chunk
  })
  const lines = (count: number) =>
    vi.waitFor(() => {
      const found = output.trimEnd().split('\n')
      expect(found).toHaveLength(count)
      expect(found[0]).toMatch(/key=/)
      return found
    }, 10_000)

  await lines(1)
  core.stdin.write('again')
  const [before, ...after] = await lines(3)
  expect(after).toEqual(['tidied up', before])
  core.stdin.write('quit')
  expect(await new Promise((ended) => core.on('exit', ended))).toBe(0)
}, 30_000)
