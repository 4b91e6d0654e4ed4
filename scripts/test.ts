// `npm test` runs all checks that must pass before a change is merged. The last line says how many have passed and failed.

import { spawnSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findBrowser, installBrowser } from './browser.ts'

interface Count {
  passed: number
  failed: number
}

const total: Count = { passed: 0, failed: 0 }

function check(name: string, program: string, args: string[]): void {
  const { status } = spawnSync(program, args, { stdio: 'inherit' })
  count(name, status === 0 ? { passed: 1, failed: 0 } : { passed: 0, failed: 1 })
}

function tests(project: 'unit' | 'journeys'): void {
  const folder = mkdtempSync(join(tmpdir(), 'ombrel-test-'))
  const report = join(folder, 'report.json')
  const { status } = spawnSync(
    'vitest',
    ['run', '--project', project, '--reporter=default', '--reporter=json', `--outputFile.json=${report}`],
    { stdio: 'inherit' },
  )
  count(project, readCount(report, status === 0))
  rmSync(folder, { recursive: true })
}

/** Reads how many tests have passed and failed. A run that failed for another reason, such as a crash, counts as one failure. */
function readCount(report: string, isClean: boolean): Count {
  try {
    const { numPassedTests, numFailedTests } = JSON.parse(readFileSync(report, 'utf8'))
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

if (!findBrowser()) installBrowser()
if (!findBrowser()) {
  console.error(
    'The tests need a browser: install Chromium or Google Chrome, or name one in OMBREL_TEST_BROWSER.',
  )
  process.exit(1)
}

check('types of the core', 'tsc', ['-p', '.'])
check('types of the pages', 'tsc', ['-p', 'renderer'])
check('lint', 'biome', ['check', '--error-on-warnings', '.'])
check('unused code', 'knip', [])
tests('unit')
tests('journeys')

console.log(`${total.passed} passed, ${total.failed} failed`)
process.exit(total.failed === 0 ? 0 : 1)
