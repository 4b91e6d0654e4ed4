/*
 * Runs the paste handler on made-up clipboards that differ only in their texts: HTML together with
 * plain text makes it ignore the picture, either alone doesn't.
 */
import type { ClipboardEvent } from 'react'
import { expect, test, vi } from 'vitest'
import { onImagesPasted } from './image-files.ts'

const picture = new File(['x'], 'image.png', { type: 'image/png' })

test.each([
  ['a picture of a web page', { 'text/html': '<img>' }, [picture]],
  ['a picture file', { 'text/plain': 'image.png' }, [picture]],
  ['cells of a table', { 'text/html': '<table>', 'text/plain': 'Boats\t40' }, []],
])(
  'pictures are taken from the clipboard, but not the picture that comes with a copied text: %s',
  (_, texts: Record<string, string>, images) => {
    const clipboardData = {
      // Types that are absent must give '', since the handler compares with that.
      getData: (type: string) => texts[type] ?? '',
      files: [picture, new File(['x'], 'a.txt')],
    }
    const preventDefault = vi.fn()
    const taken: File[] = []
    const paste = onImagesPasted((files) => taken.push(...files))
    paste({ clipboardData, preventDefault } as unknown as ClipboardEvent)
    // Works as a count of calls only because each case expects one picture or none.
    expect(taken).toEqual(images)
    // Anything else is pasted into the field as usual.
    expect(preventDefault).toHaveBeenCalledTimes(images.length)
  },
)
