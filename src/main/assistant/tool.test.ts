import { expect, test } from 'vitest'
import { asDeclared } from './tool.ts'
import { scheduleTask } from './tools/schedules/set-tasks.ts'

test('an argument is parsed from a text only if the tool declares an object there', () => {
  const spec = { kind: 'daily', hh: 9, mm: 0 }
  const sent = { title: '{"a":1}', spec: JSON.stringify(spec), other: '[]' }
  expect(asDeclared(sent, scheduleTask)).toEqual({ ...sent, spec })
  expect(asDeclared({ spec: 'every morning' }, scheduleTask)).toEqual({ spec: 'every morning' })
})
