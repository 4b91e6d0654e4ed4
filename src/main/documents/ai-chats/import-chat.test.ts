/*
 * Runs the listing and import of stored Claude Code sessions and claude.ai exports against real
 * files written below the home folder. A test writes its input there, takes an id from the list or
 * builds one, passes it to `importAiSession` and reads the resulting page back from disk.
 * Modification times are set explicitly because the order of sessions depends on them. The last
 * test goes straight to the scanner for long JSON files.
 */
import { mkdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { ensureJournalPage } from '../../knowledge/journal.ts'
import { resolveWikiPath } from '../../knowledge/wikis.ts'
import { listAiSessions } from './claude-code-chats.ts'
import { importAiSession, pickClaudeExport } from './import-chat.ts'
import { listElements } from './long-json.ts'

/**
 * The dialog reads this when it opens, so a test can assign a path later. While it is empty, the
 * dialog returns no path and nothing is loaded.
 */
let chosen: string[] = []
useFreshHome()
useLocalPrograms()
useBareDesktop({ dialogs: { openFiles: async () => chosen } })
beforeEach(() => answer('POST /v1/deepseek/chat/completions', { status: 503 }))

const say = (role: string, content: unknown) => JSON.stringify({ type: role, message: { role, content } })
/**
 * The second block carries no text, so it must leave no trace in previews or pages.
 */
const block = (text: string) => [
  { type: 'text', text },
  { type: 'tool_use', name: 'Bash' },
]
/**
 * 2499 characters: enough for one message to lift a file over the 2048 bytes that a listed session
 * needs, and over the 1200 characters at which a message is shortened.
 */
const long = 'word '.repeat(500).trim()

/**
 * The time is set after writing, since writing would replace it. A higher `minute` puts the
 * session nearer to the top of the list.
 */
function storeSession(name: string, lines: string[], minute = 0): string {
  const path = join(homedir(), '.claude/projects', name)
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, lines.join('\n'))
  const time = new Date(Date.UTC(2026, 9, 1, 10, minute))
  utimesSync(path, time, time)
  return path
}
const bodyOf = ({ wiki, relPath }: { wiki: string; relPath: string }) =>
  readFileSync(resolveWikiPath(wiki, relPath), 'utf8').split('## Full text\n\n')[1]

test('stored sessions are listed, and importing one adds a page and a line in the journal', async () => {
  // A text that begins with "<" can't become the preview, so the second message does. The import
  // still keeps the first, because it drops only certain beginnings.
  const told = [
    say('user', '<command-name>/init'),
    say('user', block('Plan\n the move')),
    say('assistant', long),
  ]
  const noise = [
    'not json',
    say('user', '<system-reminder>x'),
    say('tool', 'x'),
    say('assistant', block(' ')),
  ]
  // U+2028 stays unescaped in the file. It must not split the record, as only a line feed ends a
  // line.
  const path = storeSession(
    '-Users-ann-office/a.jsonl',
    [...told, ...noise, say('user', 'Thanks\u2028a lot')],
    1,
  )
  storeSession(
    '-Users-ann-home/b.jsonl',
    [say('assistant', long), JSON.stringify({ type: 'summary', summary: 'Garden' })],
    2,
  )
  storeSession('-Users-ann-home/short.jsonl', [say('user', 'Hi')], 3)
  storeSession('-Users-ann-home/silent.jsonl', [say('assistant', long)], 4)

  // The arrays must have equal length, so this also shows that two files are left out: `short` is
  // under 2048 bytes, and `silent` has neither a summary nor a user message to make a title from.
  expect(await listAiSessions()).toMatchObject([
    { title: 'Garden', preview: '', project: 'home' },
    {
      id: path,
      tool: 'claude-code',
      title: 'Plan the move',
      preview: 'Plan the move',
      project: 'office',
      sizeKb: 3,
    },
  ])

  const page = await importAiSession(path)
  expect(bodyOf(page)).toBe(
    `USER: <command-name>/init\n\nUSER: Plan\n the move\n\nAI: ${long.slice(0, 1200)} …\n\nUSER: Thanks\u2028a lot\n\n---\nImported from a Claude Code session (a.jsonl).\n`,
  )
  const { wiki, relPath } = ensureJournalPage()
  expect(readFileSync(resolveWikiPath(wiki, relPath), 'utf8')).toContain(`🤖 ${page.title}`)
})

// The session itself is the oldest file, behind 45 marked as sidechains. It is found only because
// skipped files don't count towards the 40 rows.
test('the many files of agents that a session has started are not listed', async () => {
  const own = storeSession('p/own.jsonl', [say('user', 'Plan the garden'), say('assistant', long)])
  for (let at = 1; at <= 45; at++) {
    storeSession(`p/agent-${at}.jsonl`, [say('user', `Look ${at}`), say('assistant', long)], at)
    const sent = { ...JSON.parse(say('user', `Search ${at} ${long}`)), isSidechain: true }
    storeSession(`p/${at}.jsonl`, [JSON.stringify(sent)], at)
  }
  expect((await listAiSessions()).map(({ id }) => id)).toEqual([own])
})

test('the page of a long session contains its beginning and its end', async () => {
  const lines = Array.from({ length: 20 }, (_, turn) => say('assistant', `${turn} ${long}`))
  const body = bodyOf(await importAiSession(storeSession('p/long.jsonl', lines)))!
  const [beginning, end] = body.split('\n\n[… middle of the session omitted …]\n\n')
  // Twenty shortened turns make 24,158 characters, above the limit of 15,000. 55% is kept from the
  // beginning and 40% from the end.
  expect(beginning).toHaveLength(8250)
  expect(end!.split('\n\n---\n')[0]).toHaveLength(6000)
})

test('only session files and exports that the user has chosen can be imported', async () => {
  const outside = join(homedir(), 'secret.jsonl')
  writeFileSync(outside, say('user', long))
  // The second path begins with the right folder and is refused for its "..", which `join` would
  // have resolved. The third is accepted as a path, but "USER: Hi" is under 200 characters.
  const refused = {
    [outside]: 'Not a Claude Code session file.',
    [`${join(homedir(), '.claude/projects/p')}/../../../secret.jsonl`]: 'Not a Claude Code session file.',
    [storeSession('p/short.jsonl', [say('user', 'Hi')])]: 'This session has no real dialogue to import.',
    [`claude-export|${outside}|u1`]: 'choose the file again.',
  }
  for (const [id, reason] of Object.entries(refused)) {
    await expect(importAiSession(id)).rejects.toThrow(reason)
  }
})

test('the conversations of an export are listed, and the file is read again after it has changed', async () => {
  const path = join(homedir(), 'conversations.json')
  const chat = (uuid: string, name: string, day: number, texts: string[]) => ({
    uuid,
    name,
    created_at: `2026-10-0${day}T10:00:00Z`,
    chat_messages: texts.map((text, index) => ({ sender: index % 2 ? 'assistant' : 'human', text })),
  })
  // Brackets, a quote and a backslash inside a text must not count as structure. The second chat
  // takes over 2 MiB, so it spans several chunks, yet its size is 1024 because characters are
  // counted, not bytes. The third has a single message and is left out.
  const chats = [
    chat('u1', 'Budget "2027"', 1, ['How much? [{"\\', long]),
    chat('u2', '', 2, [' ', 'Ä'.repeat(2 ** 20)]),
    chat('u3', 'Alone', 3, ['Hi']),
  ]
  expect(await pickClaudeExport()).toEqual([])
  chosen = [path]
  writeFileSync(path, JSON.stringify(chats, null, 1))
  const rows = await pickClaudeExport()
  expect(rows.map(({ title, preview, sizeKb }) => [title, preview, sizeKb])).toEqual([
    ['Untitled chat', '', 1024],
    ['Budget "2027"', 'How much? [{"\\', 2],
  ])

  const page = await importAiSession(rows[1]!.id)
  expect(page.title).toBe('Budget "2027"')
  expect(bodyOf(page)).toMatch(
    /^USER: How much\? \[\{"\\\n\nAI: word .* …\n\n---\nImported from a claude\.ai conversation \("Budget "2027""\)\.\n$/,
  )

  // The different size makes the file load again. The old id of `u1` still works because it holds
  // path and uuid, not a position, while `u2` is gone.
  writeFileSync(path, JSON.stringify([chat('u1', 'Newer', 4, [long, long])]))
  expect((await importAiSession(rows[1]!.id)).title).toBe('Newer')
  await expect(importAiSession(rows[0]!.id)).rejects.toThrow('Conversation not found in the export file.')

  // In turn: a whole list without any `uuid`, no list at all, a list that is cut off, and an empty
  // file.
  const fromElsewhere = '[{"conversation_id": "u1", "title": "Budget", "mapping": {}}]'
  for (const broken of [fromElsewhere, '{"users": []}', '[{"uuid": "u1", "chat_messages": [', '']) {
    writeFileSync(path, broken)
    await expect(pickClaudeExport()).rejects.toThrow("That file isn't a readable conversations.json export.")
  }
})

// The file has about two million bytes, so a chunk of 1 MiB ends in the middle of it. The number
// and the plain text in front have no brackets of their own and are not yielded.
test('all elements of a long list are found, although the file is read in chunks', async () => {
  const elements = Array.from({ length: 3000 }, (_, index) => ({
    index,
    text: `"[{\\ ${'é'.repeat(index % 700)}`,
  }))
  const path = join(homedir(), 'long.json')
  writeFileSync(path, JSON.stringify([1, 'text', ...elements]))
  const found = []
  for await (const { value } of listElements(path)) found.push(value)
  expect(found).toEqual(elements)
})
