import { expect, test } from 'vitest'
import { taskFolderName } from './folder-name.ts'

test.each([
  ['Daily: report/notes', 'Daily report notes'],
  ['.. /.hidden\u0000\n', 'hidden'],
  ['///', ''],
  ['Cafe\u0301', 'Caf\u00e9'],
  ['x'.repeat(70), 'x'.repeat(60)],
  [`${'x'.repeat(59)}🌱`, 'x'.repeat(59)],
])('a task called %j gets the folder name %j', (title, name) => {
  expect(taskFolderName(title)).toBe(name)
})
