// `npm test` runs all checks that must pass before a change is merged. The last line says how many have passed and failed.

import { spawnSync } from 'node:child_process'
import { existsSync, lstatSync, readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { dataPath } from '../src/main/foundation/data-folder.ts'
import { readEndpointFile } from '../src/main/service/endpoint-file.ts'
import { makeOwnFolder } from '../src/testing/own-folder.ts'
import { findBrowser, installBrowser } from './browser.ts'

interface Count {
  passed: number
  failed: number
}

/**
 * Both are filled by the checks below and read at the end: `total` decides the exit code,
 * `failures` holds the commands that repeat a failure.
 */
const total: Count = { passed: 0, failed: 0 }
const failures: string[] = []

function check(name: string, program: string, args: string[]): void {
  // The bare name needs the package's programs on the PATH, which npm arranges for its scripts. A
  // program that can't start has the status null and so counts as failed.
  const { status } = spawnSync(program, args, { stdio: 'inherit' })
  if (status !== 0) failures.push(`${name}: npx ${[program, ...args].join(' ')}`)
  count(name, status === 0 ? { passed: 1, failed: 0 } : { passed: 0, failed: 1 })
}

function tests(project: 'unit' | 'journeys'): void {
  const report = join(makeOwnFolder('report'), 'report.json')
  const { status } = spawnSync(
    'vitest',
    ['run', '--project', project, '--reporter=default', '--reporter=json', `--outputFile.json=${report}`],
    { stdio: 'inherit' },
  )
  count(project, readCount(report, status === 0))
}

/** Reads how many tests have passed and failed. A run that failed for another reason, such as a crash, counts as one failure. */
function readCount(report: string, isClean: boolean): Count {
  try {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
    for (const { name, status } of testResults) {
      if (status === 'failed') failures.push(`tests: npx vitest run ${relative('', name)}`)
    }
    // With 40 passed, none failed and a bad exit status, this gives 40 passed and 1 failed, so the
    // crash isn't lost.
    return { passed: numPassedTests, failed: Math.max(numFailedTests, isClean ? 0 : 1) }
  } catch {
    return { passed: 0, failed: 1 }
  }
}

function count(name: string, { passed, failed }: Count): void {
  total.passed += passed
  total.failed += failed
  console.log(`${failed === 0 ? '✓' : '✗'} ${name}`)
}

/** Checks that the tests have left the data of whoever runs them alone. */
function checkOwnData(begin: number, wasThere: boolean): void {
  const folder = dataPath()
  const isThere = existsSync(folder)
  // The empty name stands for the folder itself.
  const names = isThere ? ['', ...readdirSync(folder, { recursive: true, encoding: 'utf8' })] : []
  const changed = names
    .map((name) => join(folder, name))
    .filter((path) => Number(lstatSync(path, { throwIfNoEntry: false })?.ctimeMs) > begin)
  // A removed folder leaves no times to compare, hence the separate case.
  if (wasThere && !isThere) changed.push(folder)
  if (changed.length > 0) {
    console.error(
      `Your own data has changed. Unless you have used Ombrel meanwhile, a test did it:\n${changed.join('\n')}`,
    )
  }
  count('your own data', changed.length > 0 ? { passed: 0, failed: 1 } : { passed: 1, failed: 0 })
}

/** Ombrel never runs for long without its local service. */
async function isOmbrelInUse(): Promise<boolean> {
  try {
    // Signal 0 sends nothing and only asks whether the process exists. If it doesn't, or the
    // endpoint file can't be read, this throws.
    return process.kill((await readEndpointFile()).pid, 0)
  } catch {
    return false
  }
}

if (!findBrowser()) installBrowser()
// Looks again, because the installation may not have produced a browser.
if (!findBrowser()) {
  console.error(
    'The tests need a browser: install Chromium or Google Chrome, or name one in OMBREL_TEST_BROWSER.',
  )
  process.exit(1)
}

/**
 * These three must be taken before the first check runs; later, they would already include what
 * the tests have done.
 */
const begin = Date.now()
const wasThere = existsSync(dataPath())
const wasInUse = await isOmbrelInUse()

check('types of the core', 'tsc', ['-p', '.'])
check('types of the pages', 'tsc', ['-p', 'renderer'])
check('lint', 'biome', ['check', '--error-on-warnings', '.'])
check('unused code', 'knip', [])
tests('unit')
tests('journeys')
// A skipped check adds to neither count, so it can't fail the run.
if (wasInUse) console.log("- your own data: can't be checked while Ombrel changes it")
else checkOwnData(begin, wasThere)

if (failures.length > 0) console.log(`To see a failure again:\n${failures.join('\n')}`)
console.log(`${total.passed} passed, ${total.failed} failed`)
process.exit(total.failed === 0 ? 0 : 1)
