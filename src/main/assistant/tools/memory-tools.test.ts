import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { useLocalPrograms, usersWish } from '../../../testing/local-programs.ts'
import { writeData } from '../../../testing/stored-meeting.ts'
import { newTurn } from '../../../testing/turn.ts'
import { saveMemory } from '../../memory/change-memories.ts'
import { readMemory } from '../../memory/memories.ts'
import { callTool } from '../write-gate.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 9, 29, 12) }))

const call = (name: string, args: object, userText = '', turn = newTurn({ userText })) =>
  callTool({ name, args: { ...args } }, turn)
const search = async (query: string) => (await call('search_memory', { query })).text

const MARA = { name: 'mara', description: 'Mara, the client', type: 'person', body: 'Mara works at Beta.' }

test('a correction replaces the memory, and a forgotten memory is not learned again', async () => {
  await saveMemory({ ...MARA, status: 'provisional', by: 'meeting' })
  const moved = { ...MARA, body: 'Mara works at Gamma.', topic: 'work', people: ['Mara'], expires: 'soon' }
  const { text } = await call('save_memory', moved, 'Mara has moved to Gamma.')
  expect(text).toMatch(/^Saved memory "mara" \(person\)\. It no longer says: "Mara works at Beta\."/)
  const more = { ...moved, body: 'Mara has moved to Gamma and likes tea.' }
  expect(await call('save_memory', more, 'She also likes green tea.')).toEqual({
    done: true,
    text: 'Saved memory "mara" (person).',
  })
  const body = 'Mara has moved to Gamma. She also likes green tea.'
  expect(readMemory('mara')).toMatchObject({ body, people: ['Mara'], source: 'chat' })
  expect(readMemory('mara')).not.toHaveProperty('status')
  expect(await call('save_memory', { name: 'mara' })).toMatchObject({ done: false })

  const wedding = { name: 'wedding', type: 'event', description: 'Wedding', body: 'We married in May 2020.' }
  await call('save_memory', { ...wedding, expires: '2020-05-02' })
  expect(readMemory('wedding')?.expires).toBeUndefined()

  expect(await call('forget_memory', { name: 'Mara' })).toMatchObject({
    done: true,
    text: expect.stringMatching(/^Forgotten: Mara, the client\./),
  })
  expect(await saveMemory({ ...MARA, by: 'meeting' })).toBeNull()
  for (const name of ['', 'mara', '?!']) {
    expect(await call('forget_memory', { name })).toMatchObject({ done: false })
  }
})

test('a turn that is told what a memory said knows whether that may repeat a mail', async () => {
  for (const quotesMail of [false, true]) {
    await saveMemory({ ...MARA, name: `mara-${quotesMail}`, source: 'chat', quotesMail, by: 'user' })
    const turn = newTurn({ userText: 'Mara has moved to Gamma.' })
    const moved = { ...MARA, name: `mara-${quotesMail}`, body: 'Mara works at Gamma.' }
    expect((await call('save_memory', moved, '', turn)).text).toContain('It no longer says')
    expect(turn.seesMail).toBe(quotesMail)
  }
})

test('what the user only points to is kept as the model puts it, and a request in another language or in a question counts as theirs', async () => {
  const offer = { name: 'offer', type: 'fact', body: 'Ann wants the offer by Friday.' }
  usersWish.note = () => ''
  await call('save_memory', offer, 'Remember what Ann said about the offer')
  expect(readMemory('offer')).toMatchObject({ body: offer.body, status: 'provisional' })

  usersWish.note = (words) => words.replace(/^记住/, '')
  const illness = { topic: 'health', body: 'The user has diabetes.', aliases: ['diabetes', '糖尿病'] }
  await call('save_memory', { name: 'illness', ...illness }, '记住我有糖尿病')
  expect(readMemory('illness')).toMatchObject({ body: '我有糖尿病', source: 'chat' })
  const brief = { name: 'brief', type: 'instruction', body: 'Keep answers short.' }
  const wish = 'Could you be brief from now on?'
  await call('save_memory', brief, wish)
  expect(readMemory('brief')).toMatchObject({ body: wish, source: 'chat' })
  expect(readMemory('brief')).not.toHaveProperty('status')
})

test('memories are found by their text, and private ones only when the question is about health or money', async () => {
  const long = `${'Notes on the pilot. '.repeat(40)}The lift code is 4711.`
  await saveMemory({ name: 'office', description: 'The office', body: long })
  await saveMemory({
    name: 'pay',
    description: 'Salary',
    body: 'Lunch money aside, 90k.',
    topic: 'money',
    by: 'user',
  })
  for (const name of ['a', 'b', 'c', 'd', 'e']) await saveMemory({ name, body: `Fact ${name} about tea` })

  const found = await search('lift code')
  expect(found).toMatch(/^- office \[fact, 2026-10-29\]: .*The lift code is 4711\./)
  expect(found.split('\n')).toHaveLength(6)
  expect(await search('lunch')).not.toContain('90k')
  expect(await search('What is my salary?')).toContain('90k')
  expect(await call('search_memory', { query: ' ' })).toMatchObject({ done: false })
})

test('the search also finds older messages of the chat and logged actions', async () => {
  const at = (minute: number) => Date.now() - 86_400_000 + minute * 60_000
  const rows = Array.from({ length: 30 }, (_, n) => ({
    role: n % 2 ? 'assistant' : 'user',
    content: n === 0 ? 'Where do we hold the offsite?' : n === 28 ? 'And the offsite budget?' : `Row ${n}`,
    ts: at(n),
  }))
  writeData('bot/conversation.json', { messages: rows })
  const entry = { at: at(3), tool: 'add_todo', what: 'text: Book the offsite', result: 'Pinned' }
  writeData('bot/actions.jsonl', `${JSON.stringify(entry)}\n`)

  const found = await search('offsite')
  expect(found).toContain('No matching memories.\n\nEarlier in this chat')
  expect(found).toContain('User: "Where do we hold the offsite?" → You: "Row 1"')
  expect(found).not.toContain('budget')
  expect(found).toContain('add_todo (text: Book the offsite) → Pinned')
})
