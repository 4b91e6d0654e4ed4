/*
 * Feeds six messages through withToast, one after another, and checks which remain.
 */
import { expect, test } from 'vitest'
import { type ActionToastDetail, withToast } from './toast.tsx'

test('a warning that is replaced before anybody could read it comes again, and only once', () => {
  const said: [string, ActionToastDetail['tone']][] = [
    ['Deleted', 'success'],
    ['No key', 'warning'],
    ['Saved', 'success'],
    ['Not saved', 'error'],
    ['Update the phone', 'warning'],
    ['No key', 'warning'],
  ]
  const toasts = said.reduce<ActionToastDetail[]>(
    (shown, [text, tone]) => withToast(shown, { text, tone }),
    [],
  )
  // 'No key' waits behind three later messages; its repetition moves it to the front instead of
  // doubling it.
  expect(toasts.map(({ text }) => text)).toEqual(['No key', 'Update the phone'])
})
