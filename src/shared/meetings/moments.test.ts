import { expect, test } from 'vitest'
import { anchorSeconds, momentLabel } from './moments.ts'

test('a moment is written with hours only if it needs them, and read again', () => {
  const labels = [5, 247.6, 3723].map(momentLabel)
  expect(labels).toEqual(['00:05', '04:07', '1:02:03'])
  expect(labels.map(anchorSeconds)).toEqual([5, 247, 3723])
})
