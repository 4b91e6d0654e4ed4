/*
 * Checks what reaches the terminal, here a mock, and what reaches `main.log` once the console is
 * wrapped. The wrapped methods are taken out and the real ones put back, so the tests call `log`,
 * `warn` and `error` directly while the console itself stays as it was.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { dataPath } from '../data-folder.ts'
import { installFileLogging } from './file-log.ts'

useFreshHome()

const outputs = { ...console }
const terminal = vi.fn()
// This has to come before the installation, which captures whatever methods the console holds at
// that moment.
console.log = console.warn = console.error = terminal
installFileLogging()
const { log, warn, error } = console
Object.assign(console, outputs)
afterEach(() => terminal.mockClear())

const logged = (name = 'main.log') => readFileSync(dataPath('logs', name), 'utf8')

test('every line goes to the terminal and, with its time and level, to the file', () => {
  log('[tasks] %d of %s', 3, 'four', { id: 1 })
  warn('two\nlines')
  error('[tasks] failed:', new Error('no disk'))
  expect(terminal).toHaveBeenCalledTimes(3)
  expect(logged()).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z \[log\] \[tasks\] 3 of four { id: 1 }\n/)
  expect(logged()).toMatch(/Z \[warn\] two\nlines\n/)
  expect(logged()).toMatch(/Z \[error\] \[tasks\] failed: Error: no disk\n +at /)
})

test('the title in the name of a meeting’s folder isn’t written into the file', () => {
  log('[finalize] 2026-12-03/09-30-00_layoffs-plan: written to /a/09-30-00_裁员/notes.md')
  expect(logged()).toContain('[finalize] 2026-12-03/09-30-00_…: written to /a/09-30-00_…/notes.md\n')
})

test('a full log file is set aside for a new one, and only one older file is kept', () => {
  log('first')
  const full = 5 * 1024 * 1024
  // One byte below the limit, nothing is renamed yet. The size is checked before a line is added,
  // so the next line may carry the file past 5 MiB.
  writeFileSync(dataPath('logs', 'main.log'), 'a'.repeat(full - 1))
  log('still fits')
  expect(readdirSync(dataPath('logs'))).toEqual(['main.log'])
  log('into a new file')
  expect(logged()).toMatch(/^\S+ \[log\] into a new file\n$/)
  expect(logged('main.log.1')).toMatch(/a\S+ \[log\] still fits\n$/)

  // The second renaming replaces the earlier `main.log.1`.
  writeFileSync(dataPath('logs', 'main.log'), 'b'.repeat(full))
  log('again')
  expect(logged('main.log.1')).toBe('b'.repeat(full))
})

test('a log file that cannot be written causes no error', () => {
  writeFileSync(dataPath(), 'a file in the place of the data folder')
  log('still seen')
  expect(terminal).toHaveBeenCalledExactlyOnceWith('still seen')
})
