// What a person sees who starts Ombrel in a terminal.

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'

test('a start says where Ombrel is running, and nothing else until it ends', async () => {
  const home = mkdtempSync(join(tmpdir(), 'ombrel-start-'))
  const start = spawn(process.execPath, ['scripts/start.ts', '--browser'], {
    cwd: join(import.meta.dirname, '..'),
    // No browser opens where tests run by themselves.
    env: { ...process.env, HOME: home, CI: '1' },
  })
  let output = ''
  const collect = (chunk: Buffer) => {
    output += chunk
  }
  start.stdout.on('data', collect)
  start.stderr.on('data', collect)
  await vi.waitFor(() => expect(existsSync(join(home, '.ombrel', 'daemon.endpoint.json'))).toBe(true), 30_000)
  start.kill('SIGINT')
  await once(start, 'close')
  expect(output).toMatch(/^Ombrel is running at http:\/\/127\.0\.0\.1:\d+\/\?key=[\w-]+\n$/)
  rmSync(home, { recursive: true })
})
