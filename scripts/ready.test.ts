// Tests `ready.cjs`, which gets everything that `npm start` needs.

import { spawnSync } from 'node:child_process'
import { cpSync, readlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import packageLock from '../package-lock.json' with { type: 'json' }
import { writeProgram } from '../src/testing/mac.ts'
import { makeOwnFolder, removeOwnFolder } from '../src/testing/own-folder.ts'

const root = join(import.meta.dirname, '..')

// npm's lock file only has entries for packages that exist in the registry, so this fails if one is missing for a kind of
// machine.
test.each([
  ['darwin', 'arm64'],
  ['darwin', 'x64'],
  ['linux', 'arm64'],
  ['linux', 'x64'],
  ['win32', 'x64'],
])('the packages include Node for %s on %s', (os, cpu) => {
  const runtimes = Object.values(packageLock.packages).filter(
    (entry) => 'bin' in entry && 'node' in entry.bin && 'os' in entry && entry.os === os && entry.cpu === cpu,
  )
  expect(runtimes).toEqual([expect.objectContaining({ integrity: expect.stringMatching(/^sha512-/) })])
})

/** Runs `ready.cjs` on a machine with this version of Node. `npm` is the script that replaces npm, and installs no Node. */
function getReady(npm: string, version: string) {
  const folder = makeOwnFolder('ready')
  onTestFinished(() => removeOwnFolder(folder))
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

test('the Node of the machine is used if it is new enough and no other could be installed', () => {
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
])("if Ombrel can't start, the user is told the reason", (npm, version, reason) => {
  expect(getReady(npm, version)).toMatchObject({ status: 1, stderr: expect.stringMatching(reason) })
})
