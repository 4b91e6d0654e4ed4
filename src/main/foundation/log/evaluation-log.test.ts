/*
 * Writes decisions with `logDecision` and reads the files under `eval` back, to check the form of
 * a line, the size limit and a write that fails.
 */
import { expect, test } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { logDecision } from './evaluation-log.ts'

useFreshHome()

test('each decision is a line in its log, and a full log makes room for a new one', () => {
  logDecision('memory', { kind: 'save', name: 'tea' })
  logDecision('memory', { kind: 'archived', names: ['tea'] })
  const lines = readData('eval/memory.jsonl').trim().split('\n')
  expect(lines.map((line) => JSON.parse(line))).toMatchObject([{ kind: 'save' }, { kind: 'archived' }])
  expect(lines[0]).toMatch(/^\{"at":"\d{4}-.+Z","kind":"save"/)

  // One-byte letters that fill exactly 1 MiB: a file that has reached the limit is renamed before
  // the next line is added.
  const full = 'x'.repeat(1024 * 1024)
  writeData('eval/memory.jsonl', full)
  logDecision('memory', { kind: 'save' })
  // The new line alone has 48 characters.
  expect(readData('eval/memory.jsonl').length).toBeLessThan(100)
  expect(readData('eval/memory.jsonl.1')).toContain(full)

  // The log of live actions is evaluated as a whole, so it never makes room.
  writeData('eval/live-actions.jsonl', full)
  logDecision('live-actions', { kind: 'feedback' })
  expect(readData('eval/live-actions.jsonl').length).toBeGreaterThan(full.length)
})

test('a log that can’t be written causes no error', () => {
  // The folder `eval` can't be created over this file, and `appendLine` swallows the error.
  writeData('eval', 'a file where the folder should be')
  logDecision('outbox', { kind: 'sent' })
  expect(readData('eval')).toContain('a file')
})
