/*
 * Checks that a stored agent run is kept until it is taken, comes back only once, and is dropped
 * when its data can't be used. Runs are recorded through the module or written straight to its
 * file, then read back.
 */
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { type PendingRun, recordPendingRun, takePendingRun } from './pending-run.ts'

useFreshHome()

const run = (text: string): PendingRun => ({ text, backend: 'codex', files: [], startedAt: Date.now() })

test('an interrupted run is taken up once, and no later run replaces it before', () => {
  recordPendingRun(run('First'))
  // As after a restart, nobody has forgotten the first one.
  const forget = recordPendingRun(run('Second'))
  // The file of the first run was already there, so this function does nothing. If it deleted the
  // file, the first run would be lost here.
  forget()
  expect(takePendingRun()).toMatchObject({ text: 'First', backend: 'codex' })
  expect(takePendingRun()).toBeNull()
  recordPendingRun(run('Third'))()
  expect(takePendingRun()).toBeNull()
})

// 25 hours exceed the limit of 24. 'toString' is inherited by ordinary objects, so a careless
// lookup would find it among the agents.
test.each([
  ['too old', JSON.stringify({ ...run('Old'), startedAt: Date.now() - 25 * 3_600_000 })],
  ['damaged', '{"text":"Ha'],
  ['of an unknown agent', JSON.stringify({ ...run('Who'), backend: 'toString' })],
])('a stored run that is %s is dropped', (_, stored) => {
  writeData('bot/pending-run.json', stored)
  expect(takePendingRun()).toBeNull()
  expect(existsSync(join(homedir(), '.ombrel/bot/pending-run.json'))).toBe(false)
})
