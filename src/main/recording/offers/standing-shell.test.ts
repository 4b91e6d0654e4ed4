/*
 * Runs `outputOf` with the real `/bin/sh`, first for quoting, failing and hanging programs, then
 * for the shell's end after its parent is killed.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { outputOf } from './standing-shell.ts'

afterEach(() => {
  vi.useRealTimers()
})

/** A process that has ended may stay in the system's list as a "zombie". */
const isRunning = (pid: string) =>
  /^[^Z]/.test(spawnSync('ps', ['-o', 'stat=', '-p', pid], { encoding: 'utf8' }).stdout.trim())

test('programs get their arguments as they are, and one that fails or hangs keeps no other from running', async () => {
  // `printf` repeats its format for each further argument, so every `|` marks where one argument
  // ended.
  expect(await outputOf('printf', '%s|', `it's "$HOME"`, '`ls` *')).toBe(`it's "$HOME"|\`ls\` *|`)
  const lines = `two\necho "lines'; echo '`
  expect(await outputOf('printf', '%s|', lines, '$newline')).toBe(`${lines}|$newline|`)
  expect(await outputOf('false')).toBeNull()
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  const hung = outputOf('sleep', '600')
  // Matches `LIMIT_MS`: `giveUp` kills the process group and drops the shell, so the `echo` below
  // gets a new one.
  vi.advanceTimersByTime(4000)
  expect(await hung).toBeNull()
  expect(await outputOf('echo', 'here')).toBe('here\n')
})

test('nothing runs on once the core has crashed', async () => {
  const module = join(import.meta.dirname, 'standing-shell.ts')
  // The parent of the inner `sh` is the standing shell, so `$PPID` prints the id to watch.
  const script = `
    const { outputOf } = await import(${JSON.stringify(module)})
    console.log(await outputOf('sh', '-c', 'echo $PPID'))
    setInterval(() => {}, 1000)`
  const core = spawn(process.execPath, ['--input-type=module', '--eval', script])
  const shell = String(await once(core.stdout, 'data')).trim()
  expect(isRunning(shell)).toBe(true)
  core.kill('SIGKILL')
  await expect.poll(() => isRunning(shell)).toBe(false)
})
