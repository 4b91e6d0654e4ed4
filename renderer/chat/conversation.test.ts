import { beforeEach, expect, test, vi } from 'vitest'
import type { BotMessage, ListedMessage, RunningTurn } from '../../src/shared/contract/chat.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'

const question: ListedMessage = { role: 'user', content: 'When does it start?', ts: 1, hasImages: true }
const answer: BotMessage = { role: 'assistant', content: 'At nine.', ts: 2 }
const turn: RunningTurn = { label: 'When', startedAt: 5, status: '', waiting: [] }

let core: ReturnType<typeof installFakeCore>
let state: typeof import('./chat-state.ts')
let sending: typeof import('./composer/send-draft.ts')

const chat = () => state.useChat.getState()
const said = () => chat().rows.map(({ content }) => content)

beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({
    'bot:history': () => [question, answer],
    'bot:running': () => null,
    'bot:send': ({ text }) => ({ role: 'user', content: text, ts: 10 }),
    'bot:images': () => ['data:image/png;base64,AA=='],
    'bot:feedback': () => {},
    'bot:clear': () => {},
  })
  state = await import('./chat-state.ts')
  sending = await import('./composer/send-draft.ts')
})

async function open() {
  state.openChat()
  await vi.waitFor(() => expect(chat().history).not.toBe('loading'))
}

test('is asked for once, and goes on listening', async () => {
  await open()
  await open()
  expect(core.asked).toEqual(['bot:running', 'bot:history'])
  core.push('bot:done', { message: { role: 'system', content: '⏰ Tea', ts: 3 } })
  core.push('bot:edited', { ts: 2, content: 'At ten.' })
  expect(said()).toEqual(['When does it start?', 'At ten.', '⏰ Tea'])
})

test('keeps what comes while the list is on its way, and asks again at the next visit when there was none', async () => {
  core.answers['bot:history'] = () => Promise.reject(new Error('busy'))
  await open()
  expect(chat().history).toBe('failed')
  core.answers['bot:history'] = () => {
    core.push('bot:done', { message: answer })
    core.push('bot:done', { message: { role: 'system', content: '⏰ Tea', ts: 3 } })
    return [question, answer]
  }
  await open()
  expect(said()).toEqual(['When does it start?', 'At nine.', '⏰ Tea'])
})

test('a message shows at once, leaves the composer free, and takes the stamp of the stored row', async () => {
  await open()
  state.useChat.setState({
    draft: {
      ...state.EMPTY_DRAFT,
      text: ' And where? ',
      images: ['data:x'],
      files: [{ name: 'a', path: '/a', size: 1 }],
    },
  })
  const send = vi.fn(core.answers['bot:send']!)
  core.answers['bot:send'] = send
  sending.sendDraft()
  expect(chat().rows.at(-1)).toMatchObject({ content: 'And where?', images: ['data:x'], isSending: true })
  expect(chat().draft).toEqual(state.EMPTY_DRAFT)
  expect(state.isBusy(chat())).toBe(true)
  await vi.waitFor(() => expect(chat().rows.at(-1)).toMatchObject({ ts: 10, isSending: false }))
  expect(send).toHaveBeenCalledWith({
    text: 'And where?',
    images: ['data:x'],
    files: [{ name: 'a', path: '/a' }],
  })
})

test('a tapped answer leaves what is being written', async () => {
  state.useChat.setState({ draft: { ...state.EMPTY_DRAFT, text: 'Half a sen', images: ['data:x'] } })
  await sending.send({ text: 'Yes' })
  expect(chat().draft.text).toBe('Half a sen')
  expect(chat().rows.at(-1)?.images).toBeUndefined()
})

test('a message that was not taken says why, and is sent again in its own place', async () => {
  await open()
  const { 'bot:send': take } = core.answers
  core.answers['bot:send'] = () => Promise.reject(new Error('ENOSPC: no space left'))
  await sending.send({ text: '几点？' })
  expect(chat().rows.at(-1)?.problem).toBe('这条没发出去，再试一次。')
  core.answers['bot:send'] = take
  await sending.sendAgain(state.unansweredRow(chat())!)
  expect(said()).toEqual(['When does it start?', 'At nine.', '几点？'])
  expect(chat().rows.at(-1)?.problem).toBeUndefined()
})

test('a picture that is still being made smaller goes with the message that was sent meanwhile', async () => {
  const send = vi.fn(core.answers['bot:send']!)
  core.answers['bot:send'] = send
  const picture = Promise.withResolvers<string | null>()
  state.changeDraft({ text: 'Who is this?', coming: [picture.promise, Promise.resolve(null)] })
  sending.sendDraft()
  expect(chat().rows.at(-1)).toMatchObject({ content: 'Who is this?', isSending: true })
  picture.resolve('data:x')
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith({ text: 'Who is this?', images: ['data:x'] }))
  expect(chat().draft.images).toEqual([])
})

test('a message that the core had taken before the window closed does not come back', async () => {
  installFakeStorage()
  core.answers['bot:send'] = () => new Promise(() => {})
  void sending.send({ text: 'When does it start?' })
  void sending.send({ text: 'And where?' })
  window.dispatchEvent(new Event('pagehide'))
  vi.resetModules()
  state = await import('./chat-state.ts')
  core.answers['bot:history'] = () => [{ ...question, ts: Date.now() }]
  await open()
  expect(chat().rows.map(({ content, problem }) => [content, !!problem])).toEqual([
    ['When does it start?', false],
    ['And where?', true],
  ])
})

test.each<[string, ListedMessage[], RunningTurn | null, number | undefined]>([
  ['answered', [question, answer], null, undefined],
  ['failed', [question, { role: 'system', content: 'Cancelled.', ts: 2 }], null, 1],
  ['cut off by the end of the application', [question], null, 1],
  [
    'only a reminder came after it',
    [question, { role: 'system', content: '⏰ Tea', ts: 2 }, { ...answer, ts: 3 }],
    null,
    1,
  ],
  ['only a notice came after it', [question, { ...answer, answers: null }], null, 1],
  ['what came after it answers an earlier one', [question, { ...answer, answers: 0 }], null, 1],
  ['answered together with an earlier one', [question, { ...answer, answers: 1 }], null, undefined],
  ['still at work', [question], turn, undefined],
  ['only a reminder came', [answer], null, undefined],
])('whether the last message can be sent again: %s', (_, rows, running, ts) => {
  state.useChat.setState({ rows, turn: running })
  expect(state.unansweredRow(chat())?.ts).toBe(ts)
})

test('a message that was cancelled after it had waited can be sent again', async () => {
  await open()
  await sending.send({ text: 'And who comes?' })
  core.push('bot:status', { ...turn, waiting: [10] })
  core.push('bot:done', { message: { ...answer, ts: 11, answers: 1 } })
  core.push('bot:status', turn)
  core.push('bot:done', { message: { role: 'system', content: 'Cancelled.', ts: 12 } })
  core.push('bot:status', null)
  expect(state.unansweredRow(chat())?.content).toBe('And who comes?')
})

test('a stored message is sent again with its pictures', async () => {
  const send = vi.fn(core.answers['bot:send']!)
  core.answers['bot:send'] = send
  await sending.sendAgain(question)
  expect(send).toHaveBeenCalledWith({ text: question.content, images: ['data:image/png;base64,AA=='] })
})

test('a rating that could not be kept is taken back', async () => {
  await open()
  core.answers['bot:feedback'] = () => Promise.reject(new Error('no'))
  const rated = state.rateRow(chat().rows[1]!, 'up')
  expect(chat().rows[1]!.feedback).toBe('up')
  await rated
  expect(chat().rows[1]!.feedback).toBeUndefined()
})

test('what is told of the turn counts more than an answer from before', async () => {
  core.answers['bot:running'] = () => {
    core.push('bot:status', turn)
    return null
  }
  await open()
  expect(chat().turn).toEqual(turn)
})

test('takes each document once, and says which ones it has left out', async () => {
  const { attachFiles } = await import('./composer/attach-files.ts')
  const named = (name: string) => new File(['x'], name)
  await attachFiles(['a', 'b', 'a', 'c', 'd', 'e', 'f'].map(named))
  expect(chat().draft.files.map(({ path }) => path)).toEqual(
    'abcde'.split('').map((name) => `/picked/${name}`),
  )
  expect(core.said).toEqual([expect.stringContaining('Left out: f.')])
})

test('says which documents the core could not take along', async () => {
  const files = ['a', 'b'].map((name) => ({ name, path: `/${name}`, size: 1 }))
  core.answers['bot:send'] = ({ text }) => ({ role: 'user', content: text, ts: 10, files: [files[0]!] })
  await sending.send({ text: 'Read these', files })
  expect(core.said).toEqual([expect.stringContaining('Left out: b.')])
})

test('a card of prepared actions can still be answered after a reminder, and an answered one no more', () => {
  const row = (role: 'user' | 'assistant' | 'system', content: string, suggestions?: string[]) => ({
    role,
    content,
    suggestions,
    ts: 1,
  })
  const card = row('assistant', 'Shall I?', ['[act_ok:abcdefgh] Go ahead'])
  const before = [row('system', '⏰ Report'), card]
  const reminder = [row('system', '⏰ Call Lena'), row('assistant', 'Reminder: Call Lena')]
  expect(state.rowWithChips({ rows: [...before, ...reminder] })).toBe(card)
  for (const next of [row('assistant', "OK — I won't."), row('user', 'Hi')]) {
    expect(state.rowWithChips({ rows: [...before, ...reminder, next] })).toBe(next)
  }
  // Any other question stays open too, unless the task has one of its own.
  const question = row('assistant', 'Shall I mail Ines?', ['Yes, go ahead'])
  const brief = [row('system', '⏰ Brief'), row('assistant', 'Two calls.', ['Which?'])]
  expect(state.rowWithChips({ rows: [question, ...reminder] })).toBe(question)
  expect(state.rowWithChips({ rows: [question, ...brief, ...reminder] })).toBe(brief[1])
})
