/*
 * Drives the chat's store the way the page and the core do, and checks the rows, draft, turn and
 * output that result. A fake core answers requests from a table, which a test can change at any
 * moment, and pushes events as the real one would. Before each test the modules are loaded afresh,
 * because the store and the flag that the chat was opened live at module level. Tests that depend
 * on pushed events or on the history must call open() first, since that is what subscribes to the
 * core and loads the rows.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { BotMessage, ListedMessage, RunningTurn } from '../../src/shared/contract/bot-chat.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { installFakeStorage } from '../testing/fake-storage.ts'
import { EMPTY_DRAFT, rowsWithChips } from './messages.ts'

/**
 * Rows are recognised by their time stamps, so the fixtures use 1 and 2, and messages that a test
 * adds need other numbers to count as new.
 */
const question: ListedMessage = { role: 'user', content: 'When does it start?', ts: 1, hasImages: true }
const answer: BotMessage = { role: 'assistant', content: 'At nine.', ts: 2 }
const turn: RunningTurn = { label: 'When', startedAt: 5, status: '', output: '', waiting: [] }

let core: ReturnType<typeof installFakeCore>
let state: typeof import('./chat-state.ts')
let sending: typeof import('./composer/send-draft.ts')

/**
 * Goes through `state` at each call, so that it also reads the right store after a test has
 * imported the module again.
 */
const chat = () => state.useChat.getState()
const said = () => chat().rows.map(({ content }) => content)

beforeEach(async () => {
  // Without this, the second test would find the chat already open and would not subscribe to its
  // own fake core. Both imports below must follow it, so that sending and reading share one new
  // store.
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

/**
 * openChat sets the history to 'loading' before it returns, even when an earlier attempt has
 * failed. The wait can therefore not end early on the old 'failed'.
 */
async function open() {
  state.openChat()
  await vi.waitFor(() => expect(chat().history).not.toBe('loading'))
}

test('the history is loaded once, and new or changed messages appear by themselves', async () => {
  await open()
  await open()
  const asked = core.asked.filter((channel) => channel.startsWith('bot:'))
  // The state of the assistant is asked for first, because openChat subscribes before it loads.
  // The second visit asks for nothing.
  expect(asked).toEqual(['bot:running', 'bot:history'])
  core.push('bot:done', { message: { role: 'system', content: '⏰ Tea', ts: 3 } })
  core.push('bot:edited', { ts: 2, content: 'At ten.' })
  expect(said()).toEqual(['When does it start?', 'At ten.', '⏰ Tea'])
})

test('a failed history is loaded again at the next visit, and messages that come in the meantime are kept', async () => {
  core.answers['bot:history'] = () => Promise.reject(new Error('busy'))
  await open()
  expect(chat().history).toBe('failed')
  // Both messages are pushed before the history is returned. The answer with stamp 2 is then in
  // the list too and must not appear twice, while stamp 3 is missing there and is kept after the
  // listed rows.
  core.answers['bot:history'] = () => {
    core.push('bot:done', { message: answer })
    core.push('bot:done', { message: { role: 'system', content: '⏰ Tea', ts: 3 } })
    return [question, answer]
  }
  await open()
  expect(said()).toEqual(['When does it start?', 'At nine.', '⏰ Tea'])
})

test('a sent message shows at once, clears the field, and gets its time stamp from the core', async () => {
  await open()
  state.useChat.setState({
    draft: {
      ...EMPTY_DRAFT,
      text: ' And where? ',
      images: ['data:x'],
      files: [{ name: 'a', path: '/a', size: 1 }],
    },
  })
  const send = vi.fn(core.answers['bot:send']!)
  core.answers['bot:send'] = send
  sending.sendDraft()
  // Checked without waiting: the row, the empty field and the busy state must all be there before
  // the core replies. The turn is still null, so isBusy can only be true because of the row that
  // is being sent.
  expect(chat().rows.at(-1)).toMatchObject({ content: 'And where?', images: ['data:x'], isSending: true })
  expect(chat().draft).toEqual(EMPTY_DRAFT)
  expect(state.isBusy(chat())).toBe(true)
  await vi.waitFor(() => expect(chat().rows.at(-1)).toMatchObject({ ts: 10, isSending: false }))
  // The text is trimmed, and the size of a file stays in the page: the core gets just its name and
  // path.
  expect(send).toHaveBeenCalledWith({
    text: 'And where?',
    images: ['data:x'],
    files: [{ name: 'a', path: '/a' }],
  })
})

test('a message that is sent before the workspaces are known waits for them', async () => {
  core.answers['workspaces:list'] = () => ({ workspaces: [], currentId: 'site' })
  const send = vi.fn(core.answers['bot:send']!)
  core.answers['bot:send'] = send
  // Both messages start before the list of workspaces has arrived. Each must get the current
  // workspace, and they must reach the core in the order in which they were sent.
  await Promise.all([sending.send({ text: 'Mend it' }), sending.send({ text: 'And test it' })])
  expect(send.mock.calls).toEqual([
    [{ text: 'Mend it', workspaceId: 'site' }],
    [{ text: 'And test it', workspaceId: 'site' }],
  ])
})

test('sending a suggested answer does not change the message that the user is writing', async () => {
  state.useChat.setState({ draft: { ...EMPTY_DRAFT, text: 'Half a sen', images: ['data:x'] } })
  await sending.send({ text: 'Yes' })
  expect(chat().draft.text).toBe('Half a sen')
  expect(chat().rows.at(-1)?.images).toBeUndefined()
})

test('a message that could not be sent says so, and is replaced when it is sent again', async () => {
  await open()
  const { 'bot:send': take } = core.answers
  core.answers['bot:send'] = () => Promise.reject(new Error('ENOSPC: no space left'))
  await sending.send({ text: '几点？' })
  // The interface plays no part here: the problem is told in Chinese because the message is
  // Chinese.
  expect(chat().rows.at(-1)?.problem).toBe('这条没发出去，再试一次。')
  core.answers['bot:send'] = take
  // The failed row is the newest one of the user and has no answer, so unansweredRow returns it.
  // Sending it again must leave one row with this text, not two.
  await sending.sendAgain(state.unansweredRow(chat())!)
  expect(said()).toEqual(['When does it start?', 'At nine.', '几点？'])
  expect(chat().rows.at(-1)?.problem).toBeUndefined()
})

test('a message that is sent while its picture is still being made smaller waits for the picture', async () => {
  const send = vi.fn(core.answers['bot:send']!)
  core.answers['bot:send'] = send
  const picture = Promise.withResolvers<string | null>()
  // One picture is still open, and the other resolves to null, which stands for no picture. The
  // core must thus get a list of one, and the late picture must not land in the next draft.
  state.changeDraft({ text: 'Who is this?', coming: [picture.promise, Promise.resolve(null)] })
  sending.sendDraft()
  expect(chat().rows.at(-1)).toMatchObject({ content: 'Who is this?', isSending: true })
  picture.resolve('data:x')
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith({ text: 'Who is this?', images: ['data:x'] }))
  expect(chat().draft.images).toEqual([])
})

test('after a restart, only those unsent messages come back that the core has not stored', async () => {
  installFakeStorage()
  // This promise never settles, so both messages are still on their way when the page closes.
  core.answers['bot:send'] = () => new Promise(() => {})
  void sending.send({ text: 'When does it start?' })
  void sending.send({ text: 'And where?' })
  window.dispatchEvent(new Event('pagehide'))
  // Loading the module again plays the restart: the new store begins with the rows that were kept
  // in the storage.
  vi.resetModules()
  state = await import('./chat-state.ts')
  // loadHistory takes a kept row for stored if the history has the same text from the user with a
  // stamp that is not earlier. With its usual stamp of 1, the question would count as an older
  // message with the same words.
  core.answers['bot:history'] = () => [{ ...question, ts: Date.now() }]
  await open()
  expect(chat().rows.map(({ content, problem }) => [content, !!problem])).toEqual([
    ['When does it start?', false],
    ['And where?', true],
  ])
})

// The last column is the stamp of the message that can be sent again, which is 1 for the question,
// or undefined for none. In a reply, `answers` holds the stamp of the message it answers: 1
// matches the question, 0 an earlier one, and null none. A reply right after a reminder belongs to
// that reminder, which is why unansweredRow also passes on the row before it.
test.each<[string, ListedMessage[], RunningTurn | null, number | undefined]>([
  ['answered', [question, answer], null, undefined],
  ['failed', [question, { role: 'system', content: 'Cancelled.', ts: 2 }], null, 1],
  ['Ombrel quit before the answer', [question], null, 1],
  [
    'only a reminder came after it',
    [question, { role: 'system', content: '⏰ Tea', ts: 2 }, { ...answer, ts: 3 }],
    null,
    1,
  ],
  ['only a notice came after it', [question, { ...answer, answers: null }], null, 1],
  ['the reply after it answers an earlier message', [question, { ...answer, answers: 0 }], null, 1],
  ['answered together with an earlier message', [question, { ...answer, answers: 1 }], null, undefined],
  ['the assistant is still working', [question], turn, undefined],
  ['there is no message of the user', [answer], null, undefined],
])('whether the last message can be sent again: %s', (_, rows, running, ts) => {
  state.useChat.setState({ rows, turn: running })
  expect(state.unansweredRow(chat())?.ts).toBe(ts)
})

test('a message that had to wait and was then cancelled can be sent again', async () => {
  await open()
  await sending.send({ text: 'And who comes?' })
  // The new message got stamp 10 from the core and waits while the question with stamp 1 is
  // answered. The reply with stamp 11 comes after both but names 1, so it must not count for the
  // waiting one.
  core.push('bot:status', { ...turn, waiting: [10] })
  core.push('bot:done', { message: { ...answer, ts: 11, answers: 1 } })
  core.push('bot:status', turn)
  core.push('bot:done', { message: { role: 'system', content: 'Cancelled.', ts: 12 } })
  // As long as a turn is running, isBusy holds and unansweredRow returns null.
  core.push('bot:status', null)
  expect(state.unansweredRow(chat())?.content).toBe('And who comes?')
})

test('a stored message is sent again with its pictures', async () => {
  const send = vi.fn(core.answers['bot:send']!)
  core.answers['bot:send'] = send
  // The question only says that it has images. They have to be fetched from the core before it is
  // sent.
  await sending.sendAgain(question)
  expect(send).toHaveBeenCalledWith({ text: question.content, images: ['data:image/png;base64,AA=='] })
})

test('a rating that could not be stored disappears again', async () => {
  await open()
  core.answers['bot:feedback'] = () => Promise.reject(new Error('no'))
  const rated = state.rateRow(chat().rows[1]!, 'up')
  // The rating shows before the core has replied. The row is read anew each time, because a change
  // replaces the row object.
  expect(chat().rows[1]!.feedback).toBe('up')
  await rated
  expect(chat().rows[1]!.feedback).toBeUndefined()
})

test('a late answer does not replace a newer state of the assistant that the core has pushed', async () => {
  core.answers['bot:running'] = () => {
    // The push overtakes the reply to the same request, so the null that follows is already out of
    // date.
    core.push('bot:status', turn)
    return null
  }
  await open()
  expect(chat().turn).toEqual(turn)
})

test('what an agent writes is shown from the middle of its run on, until the assistant goes on', async () => {
  core.answers['bot:running'] = () => ({ ...turn, output: 'I look at the ' })
  await open()
  core.push('bot:delta', { chunk: 'tests.' })
  expect(chat().output).toBe('I look at the tests.')
  // A new status replaces the output with its own, which is empty here. Before that, chunks are
  // appended to what the first reply contained.
  core.push('bot:status', { ...turn, status: 'Digesting the result…' })
  expect(chat().output).toBe('')
})

test('each document is attached once, and the user is told which ones are too many', async () => {
  // Imported here and not at the top, so that it changes the draft of this test's store.
  const { attachFiles } = await import('./composer/attach-files.ts')
  const named = (name: string) => new File(['x'], name)
  // The second "a" is dropped without a word. That leaves six names for five places, so only "f"
  // is reported.
  await attachFiles(['a', 'b', 'a', 'c', 'd', 'e', 'f'].map(named))
  expect(chat().draft.files.map(({ path }) => path)).toEqual(
    'abcde'.split('').map((name) => `/picked/${name}`),
  )
  expect(core.said).toEqual([expect.stringContaining('Left out: f.')])
})

test('the user is told which documents the core could not read', async () => {
  const files = ['a', 'b'].map((name) => ({ name, path: `/${name}`, size: 1 }))
  // The core returns the files it could read, and the user hears of those missing from that list.
  core.answers['bot:send'] = ({ text }) => ({ role: 'user', content: text, ts: 10, files: [files[0]!] })
  await sending.send({ text: 'Read these', files })
  expect(core.said).toEqual([expect.stringContaining('Left out: b.')])
})

test('suggested answers can still be clicked after a reminder, and those with an action until the user writes', () => {
  const row = (role: 'user' | 'assistant' | 'system', content: string, suggestions?: string[]) => ({
    role,
    content,
    suggestions,
    ts: 1,
  })
  const card = row('assistant', 'Shall I?', ['[act_ok:abcdefgh] Go ahead'])
  const matter = row('assistant', 'The contract is due.', ['[loop_done:abcdefgh] Done'])
  const reminder = [row('system', '⏰ Call Lena'), row('assistant', 'Reminder: Call Lena')]
  const checkIn = row('assistant', 'The offer is due.')
  const before = [row('system', '⏰ Report'), card, matter, ...reminder]
  // The bracketed actions of card and matter outlast the reminder and the later check-in. A
  // message of the user ends them, as the next case shows.
  expect(rowsWithChips([...before, checkIn])).toEqual([card, matter, checkIn])
  const message = row('user', 'Hi')
  expect(rowsWithChips([...before, message])).toEqual([message])
  // Other questions can still be answered too, unless the scheduled task asks one itself.
  const question = row('assistant', 'Shall I mail Ines?', ['Yes, go ahead'])
  const brief = [row('system', '⏰ Brief'), row('assistant', 'Two calls.', ['Which?'])]
  expect(rowsWithChips([question, ...reminder])).toEqual([question])
  // The brief brings its own suggestions, so it takes the place of the question, and the reminder
  // after it changes nothing. A notice, with `answers` null, leaves the question open, but an
  // ordinary reply closes it.
  expect(rowsWithChips([question, ...brief, ...reminder])).toEqual([brief[1]])
  expect(rowsWithChips([question, { ...checkIn, answers: null }])).toEqual([question])
  expect(rowsWithChips([question, checkIn])).toEqual([checkIn])
})

test('an answer from a meeting ticks off the first question on Home, wherever the user has asked it', async () => {
  installFakeStorage()
  const { hasAskedAboutMeeting } = await import('../app/asked-about-meeting.ts')
  await open()
  const answerFrom = (relPath: string, ts: number) =>
    core.push('bot:done', {
      message: { ...answer, ts, answers: 1, sources: [{ title: 'Sync', wiki: 'default', relPath }] },
    })
  // The page from the wiki has to come first, since the mark stays once a source under
  // raw/meetings has set it.
  answerFrom('wiki/offer.md', 3)
  expect(hasAskedAboutMeeting()).toBe(false)
  answerFrom('raw/meetings/sync.md', 4)
  expect(hasAskedAboutMeeting()).toBe(true)
})
