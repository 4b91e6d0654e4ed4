import { expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { useLocalPrograms, usersWish } from '../../../testing/local-programs.ts'
import { asksFor } from './users-wish.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({ windows: { all: () => [] } })

test('a model is asked only once whether the user wants the same thing', async () => {
  const asked: string[] = []
  usersWish.asks = ({ newest }) => asked.push(newest) > 0 && newest.startsWith('Make')
  const wants = (words: string) =>
    asksFor('Change a page', {}, { said: [words], userText: words, occasion: 'message' })
  expect([await wants('Make it 7:00'), await wants('Make it 7:00'), await wants('Not yet')]).toEqual([
    true,
    true,
    false,
  ])
  expect(asked).toEqual(['Make it 7:00', 'Not yet'])
})
