// What a machine needs of its own before `npm start` can run.

import { spawnSync } from 'node:child_process'
import { cpSync, mkdtempSync, readlinkSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import packageLock from '../package-lock.json' with { type: 'json' }
import { writeProgram } from '../src/testing/mac.ts'

const root = join(import.meta.dirname, '..')

// npm writes down only what the registry has: a version without a program for one of them has no entry here.
test.each([
  ['darwin', 'arm64'],
  ['darwin', 'x64'],
  ['linux', 'arm64'],
  ['linux', 'x64'],
  ['win32', 'x64'],
])('the packages bring a runtime for %s on %s', (os, cpu) => {
  const runtimes = Object.values(packageLock.packages).filter(
    (entry) => 'bin' in entry && 'node' in entry.bin && 'os' in entry && entry.os === os && entry.cpu === cpu,
  )
  expect(runtimes).toEqual([expect.objectContaining({ integrity: expect.stringMatching(/^sha512-/) })])
})

/** Runs it where npm ends so, brings no runtime, and the machine has this Node. */
function getReady(npm: string, version: string) {
  const folder = mkdtempSync(join(tmpdir(), 'ombrel-ready-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  for (const file of ['scripts/ready.cjs', 'package.json', 'package-lock.json']) {
    cpSync(join(root, file), join(folder, file))
  }
  const programs = join(folder, 'programs')
  writeProgram(join(programs, 'npm'), `mkdir -p node_modules/.bin; ${npm}`)
  writeProgram(join(programs, 'node'), `[ "$1" = --version ] || echo "${version},$0"`)
  const { status, stderr } = spawnSync(process.execPath, [join(folder, 'scripts', 'ready.cjs')], {
    env: { PATH: `${programs}:/usr/bin:/bin` },
    encoding: 'utf8',
  })
  return { status, stderr, folder }
}

test('a machine with a new enough Node of its own needs no other', () => {
  const { status, folder } = getReady('true', '26.1.0')
  expect(status).toBe(0)
  expect(readlinkSync(join(folder, 'node_modules', '.bin', 'node'))).toBe(join(folder, 'programs', 'node'))
})

test.each([
  ['true', '20.20.2', /needs Node.js \S+ or later. This machine has 20.20.2/],
  [
    'echo "npm error the disk is full" >&2; exit 1',
    '26.1.0',
    /^npm error the disk is full\n.+npm says above/,
  ],
])('who can not start is told the reason', (npm, version, reason) => {
  expect(getReady(npm, version)).toMatchObject({ status: 1, stderr: expect.stringMatching(reason) })
})
