/*
 * Runs the notices against the real conversation module and checks two results together: the rows
 * that the conversation holds and what the windows were told. The desktop is replaced by one with
 * a single window, whose `send` appends to `pushed`. Comparing `pushed` with the rows shows that
 * they are announced in the order in which they stand in the chat.
 */
import { mkdirSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { conversation } from './conversation.ts'
import { logExchange, postAssistantNotice, postSystemNotice } from './notices.ts'

const pushed: unknown[] = []
const window = { send: (event: string, payload: unknown) => pushed.push([event, payload]) }

useFreshHome()
useBareDesktop({ windows: { all: () => [window] as never } })
// Empties the array in place, because `window` keeps pushing into this same one.
beforeEach(() => void pushed.splice(0))

const OURS = { quotesOthers: false }

test('a notice becomes a row of the conversation with its chips, and every window is told', async () => {
  await postSystemNotice(' ⏰ Stand up ')
  const said = await postAssistantNotice('Shall I send it?\n>>> [act_ok:abc] Go ahead\n>>> Not now\n', OURS)
  expect(said).toMatchObject({
    content: 'Shall I send it?',
    suggestions: ['[act_ok:abc] Go ahead', 'Not now'],
  })
  // Nothing is left of the text once its chips are taken out, so the whole content is shown
  // instead and the chip is still offered.
  expect(await postAssistantNotice('>>> Yes', OURS)).toMatchObject({
    content: '>>> Yes',
    suggestions: ['Yes'],
  })
  const { rows } = await conversation()
  expect(rows[0]).toMatchObject({ role: 'system', content: '⏰ Stand up' })
  // Nothing is said about the assistant's turn, so one that is running goes on.
  expect(pushed).toEqual(rows.map((message) => ['bot:done', { message }]))
})

test('an empty text adds no row', async () => {
  await postSystemNotice(' \n')
  expect(await postAssistantNotice(' ', OURS)).toBeNull()
  // A blank answer is enough to drop the question too, as both are checked before either row is
  // posted.
  await logExchange('Weekly', 'Who asked?', '\n')
  expect([(await conversation()).rows, pushed]).toEqual([[], []])
})

test('a question from another screen is added with its place, and its answer comes right after it', async () => {
  // Nothing is awaited between the two calls: `logExchange` has already asked for both of its rows
  // when the system notice asks for its own, which therefore comes third.
  await Promise.all([logExchange(' Weekly ', ' Who comes? ', 'Lena.'), postSystemNotice('⏰ Stand up')])
  const { rows } = await conversation()
  expect(rows.map(({ role, content }) => `${role}: ${content}`)).toEqual([
    'user: 📍 [Weekly] Who comes?',
    'assistant: Lena.',
    'system: ⏰ Stand up',
  ])
  expect(pushed).toEqual(rows.map((message) => ['bot:done', { message }]))
})

test('a notice that cannot be stored is still shown', async () => {
  await conversation()
  // A folder in the place of the file makes storing fail. The conversation is read before that,
  // while its path is still free.
  mkdirSync(dataPath('bot', 'conversation.json'), { recursive: true })
  await postSystemNotice('⏰ Stand up')
  expect(pushed).toMatchObject([['bot:done', { message: { content: '⏰ Stand up' } }]])
})
