/*
 * Follows one forgotten memory until the page about it is gone, with real wiki files and chat
 * rows. Deleting the memory fires `memoryForgotten`, `offerPagesAbout` posts a row with a chip,
 * and the test hands the action and key from that chip to `answerPageChip`. Of the two pages that
 * must stay, one fails the check of `via` and the other the check of the text.
 */
import { expect, test, vi } from 'vitest'
import type { BotMessage } from '../../../shared/contract/bot-chat.ts'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { conversation } from '../../chat/conversation.ts'
import { listWikiPages } from '../../knowledge/page-list.ts'
import { deleteMemory, memoryForgotten, saveMemory } from '../../memory/change-memories.ts'
import { answerPageChip, offerPagesAbout } from './left-pages.ts'

useFreshHome()
useBareDesktop({ windows: { all: () => [] } })
memoryForgotten.on(offerPagesAbout)

test('after forgetting something, Ombrel offers to delete the page on which it has written the same, and no other', async () => {
  const page = (via: string, text: string) =>
    `---\ntitle: "${text}"\nvia: ${via}\n---\n# ${text}\n\n${text}.\n`
  const told = 'At the fair, Mara told of Beta, where she works'
  writeData('wiki/default/raw/doc/beta.md', page('review', told))
  writeData('wiki/default/raw/doc/own.md', page('app', told))
  writeData('wiki/default/raw/doc/fair.md', page('review', 'The fair is in May'))
  await saveMemory({ name: 'mara', body: 'Mara works at Beta', type: 'person', by: 'user', source: 'you' })
  await deleteMemory('mara', 'user')

  const chat = await conversation()
  // Polls for the row, since the test never holds the promise of `offerPagesAbout`.
  await vi.waitFor(() => expect(chat.rows).toHaveLength(1))
  const [{ sources, suggestions = [], quotesMail }] = chat.rows as [BotMessage]
  expect([sources, quotesMail]).toMatchObject([[{ relPath: 'raw/doc/beta.md' }], undefined])
  // The suggestion has the form `[act_page:key] Delete the page`; the groups catch the two parts
  // in the brackets.
  const [, action, key] = /^\[(\w+):(\w+)\]/.exec(suggestions[0]!)!
  expect(await answerPageChip(action!, key!)).toMatchObject({ ok: true })
  expect((await listWikiPages()).map(({ relPath }) => relPath).sort()).toEqual([
    'raw/doc/fair.md',
    'raw/doc/own.md',
  ])

  // A second press finds no review page with that key, so it posts the other notice instead of
  // failing.
  await answerPageChip(action!, key!)
  expect(chat.rows.at(-1)!.content).toBe('I no longer find that page. It was moved or deleted since.')
})
