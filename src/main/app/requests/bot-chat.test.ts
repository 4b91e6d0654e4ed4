/*
 * Tests reading the conversation and rating replies through the bridge that a page uses. One
 * question and two replies are added straight to the conversation. The test then follows the
 * ratings from the page into the history, the text of `ratedReplies` and the stored file.
 */
import { beforeEach, expect, test } from 'vitest'
import type { Ombrel } from '../../../../bridge/ombrel.ts'
import { openAskingPage } from '../../../testing/asking-page.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData } from '../../../testing/stored-meeting.ts'
import { conversation } from '../../chat/conversation.ts'
import { ratedReplies } from '../../chat/reply-feedback.ts'

useFreshHome()

let ombrel: Ombrel
beforeEach(() => {
  ombrel = openAskingPage().ombrel
})

test('a page gets the conversation, asks for the pictures that it shows, and rates replies', async () => {
  const chat = await conversation()
  const images = ['data:image/png;base64,AAAA']
  const question = await chat.add({ role: 'user', content: 'Which\n colour?', images })
  const [first, second] = [
    await chat.add({ role: 'assistant', content: 'Blue.', quotesOthers: false }),
    await chat.add({ role: 'assistant', content: 'Or green.', quotesOthers: false }),
  ]
  // The history carries no pictures, only the mark `hasImages`. The page asks for them by the `ts`
  // of the row, and a row without pictures gives an empty list.
  const { images: _, ...words } = question
  expect(await ombrel.bot.history()).toEqual([{ ...words, hasImages: true }, first, second])
  expect([await ombrel.bot.images(question.ts), await ombrel.bot.images(first.ts)]).toEqual([images, []])

  await ombrel.bot.feedback(first.ts, 'up')
  await ombrel.bot.feedback(second.ts, 'up')
  // This replaces the 'up' that the same reply got before.
  await ombrel.bot.feedback(first.ts, 'down')
  // A question can't be rated, so its feedback stays undefined in the history.
  await ombrel.bot.feedback(question.ts, 'up')
  expect((await ombrel.bot.history()).map(({ feedback }) => feedback)).toEqual([undefined, 'down', 'up'])
  // Both replies are paired with the one question before them, whose line break is folded:
  // "Which\n colour?" becomes "Which colour?".
  expect(ratedReplies()).toBe(
    '- [marked helpful] asked: "Which colour?" → replied: "Or green."\n' +
      '- [marked UNHELPFUL] asked: "Which colour?" → replied: "Blue."',
  )
  expect(ratedReplies(first.ts)).not.toContain('Blue')

  await ombrel.bot.feedback(first.ts, null)
  expect(ratedReplies()).not.toContain('Blue')
  // The stored row must equal the reply as it was first added, so a withdrawn rating may not stay
  // behind as null.
  expect(JSON.parse(readData('bot/conversation.json')).messages[1]).toEqual(first)
})
