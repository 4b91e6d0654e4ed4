import { expect, test } from 'vitest'
import { scheduleTask } from './schedule-tools.ts'
import { asDeclared } from './tool-arguments.ts'

test('an object among the arguments is read from its text, and a text that looks like one stays a text', () => {
  const spec = { kind: 'daily', hh: 9, mm: 0 }
  const sent = { title: '{"a":1}', spec: JSON.stringify(spec), other: '[]' }
  expect(asDeclared(sent, scheduleTask)).toEqual({ ...sent, spec })
  expect(asDeclared({ spec: 'every morning' }, scheduleTask)).toEqual({ spec: 'every morning' })
})
