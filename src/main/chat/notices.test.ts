import { beforeEach, expect, test } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { conversation } from './conversation.ts'
import { postAssistantNotice, postSystemNotice } from './notices.ts'

const pushed: unknown[] = []
const window = { send: (event: string, payload: unknown) => pushed.push([event, payload]) }

useFreshHome()
useBareDesktop({ windows: { all: () => [window] as never } })
beforeEach(() => void pushed.splice(0))

test('a notice is a row of the conversation, with its chips, and every window hears of it', async () => {
  await postSystemNotice(' ⏰ Stand up ')
  const said = await postAssistantNotice('Shall I send it?\n>>> [act_ok:abc] Go ahead\n>>> Not now\n')
  expect(said).toMatchObject({
    content: 'Shall I send it?',
    suggestions: ['[act_ok:abc] Go ahead', 'Not now'],
  })
  expect(await postAssistantNotice('>>> Yes')).toMatchObject({ content: '>>> Yes', suggestions: ['Yes'] })
  const { rows } = await conversation()
  expect(rows[0]).toMatchObject({ role: 'system', content: '⏰ Stand up' })
  // A turn that runs meanwhile goes on.
  expect(pushed).toEqual(rows.map((message) => ['bot:done', { message }]))
})

test('no words, no notice', async () => {
  await postSystemNotice(' \n')
  expect(await postAssistantNotice(' ')).toBeNull()
  expect([(await conversation()).rows, pushed]).toEqual([[], []])
})
