import { mkdirSync, readdirSync, readFileSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import type { BotMessage } from '../../shared/contract/bot-chat.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { persistAttachments } from './attachments.ts'
import { conversation } from './conversation.ts'

useFreshHome()
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))

const path = () => dataPath('bot', 'conversation.json')
const inFile = () => readFileSync(path(), 'utf8')
const messages = (): BotMessage[] => JSON.parse(inFile()).messages
const words = (rows: readonly BotMessage[]) => rows.map(({ content }) => content)

/** Writes the file that an earlier run of the application has left. */
function leave(content: unknown): void {
  mkdirSync(dataPath('bot'), { recursive: true })
  writeFileSync(path(), typeof content === 'string' ? content : JSON.stringify({ messages: content }))
}

const user = (content: string) => ({ role: 'user' as const, content })

test('a row is stored once it is added, in the layout that the file has always had', async () => {
  const chat = await conversation()
  const images = ['data:image/png;base64,AAAA', 'data:image/png;base64,BBBB']
  const row = await chat.add({ ...user('"Look"\n看'), images })
  expect(inFile()).toBe(JSON.stringify({ messages: [row] }, null, 2))

  await chat.add(user('next'))
  chat.change(row, { content: 'Listen' })
  await chat.store()
  expect(inFile()).toBe(JSON.stringify({ messages: chat.rows }, null, 2))
  expect(messages()).toMatchObject([{ content: 'Listen', images }, { content: 'next' }])
})

test('rows that are added at the same time are all stored, each with a different stamp', async () => {
  const chat = await conversation()
  const added = Array.from({ length: 30 }, async (_, number) => {
    if (number % 3 === 0) await new Promise(setImmediate)
    const row = await chat.add(user(String(number)))
    expect(messages()).toContainEqual(row)
    return row.ts
  })
  expect(new Set(await Promise.all(added)).size).toBe(30)
  expect(messages()).toEqual(chat.rows)
  expect(readdirSync(dataPath('bot'))).toEqual(['conversation.json'])
})

test('a row gets the current time as its stamp, even when an earlier row has a stamp from the future', async () => {
  const ahead = Date.now() + 365 * 24 * 3_600_000
  leave([{ ...user('a'), ts: ahead }])
  const { ts } = await (await conversation()).add(user('b'))
  expect(ts).toBeLessThan(ahead)
})

test('only the newest 500 rows are kept', async () => {
  leave(Array.from({ length: 500 }, (_, ts) => ({ ...user(String(ts)), ts })))
  const chat = await conversation()
  await chat.add(user('newest'))
  expect([chat.rows.length, chat.rows[0]!.content, chat.rows.at(-1)!.content]).toEqual([500, '1', 'newest'])
  expect(messages()).toEqual(chat.rows)
})

test.each([
  ['the usual layout', 2],
  ['another layout', 0],
])('reads a stored conversation in %s and skips entries that are not rows', async (_, indentation) => {
  const seen = { ...user('a\n    }'), ts: 1, images: ['data:image/png;base64,AAAA'], files: [{ name: 'a' }] }
  const twin = { role: 'assistant', content: 'b', ts: 1, feedback: 'up' }
  const all = [seen, twin, user('no stamp'), { role: 'tool', content: '', ts: 3 }]
  leave(JSON.stringify({ messages: all }, null, indentation))
  const chat = await conversation()
  expect(chat.rows).toEqual([seen, { ...twin, ts: 2 }])
  await chat.store()
  expect(inFile()).toBe(JSON.stringify({ messages: [seen, { ...twin, ts: 2 }] }, null, 2))
})

test.each(['{"messages": [{"role": "us', '{"messages": "none"}'])(
  'the damaged file %s is copied before it is overwritten',
  async (damaged) => {
    leave(damaged)
    const chat = await conversation()
    expect([chat.rows, inFile()]).toEqual([[], damaged])
    await chat.add(user('a'))
    await chat.add(user('b'))
    const [aside, ...others] = readdirSync(dataPath('bot')).filter((name) => name !== 'conversation.json')
    expect(aside).toMatch(/^conversation\.json\.bad-\d+$/)
    expect([readFileSync(dataPath('bot', aside!), 'utf8'), others]).toEqual([damaged, []])
  },
)

test('rows are stored even after the user has removed the damaged file', async () => {
  leave('half a fi')
  const chat = await conversation()
  rmSync(path())
  await chat.add(user('a'))
  expect(words(messages())).toEqual(['a'])
})

test('a file that cannot be read for the moment is read again at the next call', async () => {
  mkdirSync(path(), { recursive: true })
  await expect(conversation()).rejects.toThrow('EISDIR')
  rmdirSync(path())
  leave([{ ...user('a'), ts: 1 }])
  expect(words((await conversation()).rows)).toEqual(['a'])
})

test('a row that could not be stored goes with the next write, unless it was added with `addIfStored`', async () => {
  const chat = await conversation()
  mkdirSync(path(), { recursive: true })
  await chat.add(user('a'))
  await expect(chat.addIfStored(user('sent again'))).rejects.toThrow("Couldn't save that")
  rmdirSync(path())
  await chat.add(user('b'))
  expect(words(messages())).toEqual(['a', 'b'])
})

test('an answer that comes while the disk is full is stored once there is room again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const chat = await conversation()
  mkdirSync(path(), { recursive: true })
  await chat.add(user('a'))
  rmdirSync(path())
  vi.advanceTimersByTime(60_000)
  await vi.waitFor(() => expect(words(messages())).toEqual(['a']))
})

test('a conversation that is restored meanwhile stays, together with what is said afterwards', async () => {
  leave([{ ...user('old'), ts: 1 }])
  const chat = await conversation()
  const [old] = chat.rows
  chat.empty()
  await chat.store()
  await chat.add(user('before'))
  leave([old, { ...user('restored'), ts: 2 }])
  expect(words((await conversation()).rows)).toEqual(['old', 'restored'])

  leave([{ ...user('restored again'), ts: 3 }])
  await chat.add(user('next'))
  expect(words(messages())).toEqual(['restored again', 'next'])
  chat.remove(chat.rows[0]!)
  leave([
    { ...user('restored again'), ts: 3 },
    { ...user('by another program'), ts: 4 },
  ])
  await chat.store()
  expect(words(messages())).toEqual(['by another program'])
})

test('runs of agents that the end of the application interrupted are marked as failed at the next start', async () => {
  const run = { id: '1', agent: 'claude', startedAt: 1, steps: [], state: 'running', endedAt: 5 }
  const card = (ts: number, changes: object) => ({
    role: 'assistant',
    content: '',
    ts,
    interim: true,
    run: { ...run, ...changes },
  })
  leave([
    card(1, { task: 'Fix it', snapshotId: 's' }),
    card(2, { task: '修好它', snapshotId: 's', undoSince: 7 }),
    card(3, { task: 'Done', state: 'done' }),
  ])
  const chat = await conversation()
  await chat.store()
  expect(messages()).toMatchObject([
    { run: { state: 'failed', error: 'Interrupted when the app quit.', undoSince: expect.any(Number) } },
    { run: { state: 'failed', error: '应用退出时被打断了。', undoSince: 7 } },
    { run: { state: 'done', endedAt: 5 } },
  ])
  expect(messages()[0]!.run).not.toHaveProperty('endedAt')
})

test('emptying the conversation also empties its file and deletes the copies of attached files', async () => {
  const original = `${process.env.HOME}/plan.md`
  writeFileSync(original, 'The plan')
  const attach = () => persistAttachments([{ name: 'plan.md', path: original }])
  const ofEarlierVersion = dataPath('chat-attachments', '1-abcd-plan.md')
  const [copy] = await attach()
  writeFileSync(ofEarlierVersion, 'The plan')
  leave([
    { ...user('a'), ts: 1, files: [copy, { path: ofEarlierVersion }, { path: original }, { name: 'b' }] },
  ])

  const chat = await conversation()
  await chat.add({ ...user('b'), files: await attach() })
  expect(readdirSync(dataPath('chat-attachments'))).toHaveLength(3)
  chat.empty()
  await chat.store()
  expect([messages(), readdirSync(dataPath('chat-attachments'))]).toEqual([[], []])
  expect(readFileSync(original, 'utf8')).toBe('The plan')
})
