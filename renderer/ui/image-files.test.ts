import { expect, test } from 'vitest'
import { pastedImages } from './image-files.ts'

const picture = new File(['x'], 'image.png', { type: 'image/png' })

test.each([
  ['a picture of a web page', { 'text/html': '<img>' }, [picture]],
  ['a picture file', { 'text/plain': 'image.png' }, [picture]],
  ['cells of a table', { 'text/html': '<table>', 'text/plain': 'Boats\t40' }, []],
])('%s', (_, texts: Record<string, string>, images) => {
  const pasted = { getData: (type: string) => texts[type] ?? '', files: [picture, new File(['x'], 'a.txt')] }
  expect(pastedImages(pasted as unknown as DataTransfer)).toEqual(images)
})
