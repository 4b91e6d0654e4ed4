/*
 * Starts a new gateway for each test and talks to it over HTTP, as the application would. `ask`
 * sends one request with a user's token and returns the status together with the fields of the
 * answer; `complete` builds on it and returns only the text of a completion. The language tests
 * give real or abridged instructions plus a short text and expect exact results, so the answers
 * have to be worked out by fixed rules. The other tests go through teams, shared pages, the vault,
 * emails, refused requests and damaged state.
 */
import { execFileSync } from 'node:child_process'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createServer, get, type IncomingMessage } from 'node:http'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ASK_SYSTEM_PROMPT, FIX_SYSTEM_PROMPT } from '../src/main/dictation/dictation-prompts.ts'
import { DAY_PROMPT, MEETING_PROMPT } from '../src/main/followups/finding/prompts.ts'
import { CURATOR_PROMPT } from '../src/main/heartbeat/night/curator-prompt.ts'
import { listen } from '../src/testing/listen.ts'
import { makeOwnFolder, removeOwnFolder } from '../src/testing/own-folder.ts'
import { startGateway } from './gateway.ts'
import { type TestGateway, testGateway, tokenOf } from './testing.ts'

/**
 * Replaced before each test, so teams, shares and emails of one test aren't seen by the next.
 * `ask` reads it at the time of the call.
 */
let gateway: TestGateway
beforeEach(async () => {
  gateway = await testGateway()
})
afterEach(async () => {
  // Without this, the address of the model server that one test sets would also be used by the
  // tests after it.
  vi.unstubAllEnvs()
  await gateway.close()
})

async function ask(
  method: string,
  path: string,
  body?: unknown,
  token = tokenOf(),
): Promise<Record<string, unknown>> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' }
  // Without a body, `JSON.stringify` returns undefined and `fetch` sends none, which a GET
  // requires. The answer has to be JSON, also when it is a refusal.
  const answer = await fetch(gateway.url + path, { method, headers, body: JSON.stringify(body) })
  return { status: answer.status, ...((await answer.json()) as object) }
}

/**
 * `more` is merged into the request beside the messages; most tests use it to ask for JSON. The
 * `cache` field is there to be removed: the test with a model server expects messages without it.
 */
async function complete(instructions: string, given: string, more = {}) {
  const messages = [
    { role: 'system', content: instructions, cache: 'long' },
    { role: 'user', content: given },
  ]
  const answer = await ask('POST', '/v1/deepseek/chat/completions', { messages, ...more })
  return (answer.choices as { message: { content: string } }[])[0]!.message.content
}

/**
 * Each heading gives a speaker and a start time, and the tests expect these times back as sources.
 * The talk holds an old price and a new one, one promise by each speaker, and a question that
 * stays open.
 */
const TRANSCRIPT = `TRANSCRIPT:
## Ana  _(00:02 – 00:09)_

Hi! Let's start with the price. Last week I said eighteen thousand euros for three months.

## Tomas Berg  _(00:10 – 00:15)_

That is too much. Let's go with sixteen thousand euros. I'll send you the written offer by January 6.

## Ana  _(01:02 – 01:09)_

Next, the start date. We start on January 13. I'll write the plan. Who looks after the weekends?

## Tomas Berg  _(01:10 – 01:15)_

That's still open.
`

test('a summary is written from the transcript, for the user that the instructions name', async () => {
  const instructions = 'Return "action_items", "waiting_on" … THE USER: the lines headed "Ana" are the user.'
  const reply = await complete(instructions, TRANSCRIPT, { response_format: { type: 'json_object' } })
  const written = JSON.parse(reply)
  expect(written.action_items).toEqual([{ title: 'Write the plan', kind: 'draft_email' }])
  expect(written.waiting_on).toEqual(['Tomas Berg: send Ana the written offer by January 6 [@00:10]'])
  // The eighteen thousand of last week must not win: the point is taken from the sentence that
  // begins with "Let's go with", at 00:10.
  expect(written.summary).toContain(
    '## Key Discussion Points\n\n- **Price**: Go with sixteen thousand euros [@00:10]',
  )
  expect(written.summary).toContain('## Open Questions\n\n- Who looks after the weekends? [@01:02]')
})

const SMALL_TALK = `TRANSCRIPT:
## Ana  _(00:02 – 00:09)_

Hi! Can you hear me? There's a coffee machine behind me, and the coffee machine is loud.

## Tomas Berg  _(00:10 – 00:15)_

I can hear the coffee machine. I'll never take the ferry again. I'll send you the
`

test('small talk and an unfinished sentence become no topics, decisions or tasks', async () => {
  // An empty `response_format` is enough to ask for JSON, and these instructions don't say who the
  // user is.
  const reply = await complete('"action_items", "waiting_on"', SMALL_TALK, { response_format: {} })
  expect(JSON.parse(reply)).toMatchObject({
    title: 'Talk with Ana and Tomas Berg',
    summary: 'Ana and Tomas Berg talked with each other.',
    action_items: [],
    waiting_on: [],
  })
})

test('a question about a meeting is answered with a quotation and its time', async () => {
  const instructions = 'Answer briefly. End with ONE final line "SOURCES: " …'
  expect(await complete(instructions, `${TRANSCRIPT}\nQUESTION: How much does it cost?`)).toBe(
    "Tomas Berg: “Let's go with sixteen thousand euros.” (00:10)\nSOURCES: 00:10",
  )
  // Nothing in the transcript fits, so the line with the sources must still be there and say
  // "none".
  expect(await complete(instructions, `${TRANSCRIPT}\nQUESTION: Is there parking?`)).toMatch(/SOURCES: none$/)
  // With one click, the user asks what somebody in the meeting has asked.
  expect(await complete(instructions, `${SMALL_TALK}\nQUESTION: Hi! Can you hear me?`)).toMatch(
    /^Tomas Berg: “I can hear the coffee machine\./,
  )
})

const TRANSLATE = 'The user message is speech transcribed from one language; output ONLY its translation.'
/**
 * The two notes share the word Harborline, so the answer has to be chosen by the other words of
 * the question: the start of the pilot, and not the price.
 */
const WITH_NOTES = `${ASK_SYSTEM_PROMPT}\n\n- [Pilot] The price is €16,500. The Harborline pilot starts on January 9.`

// The rows cover filler words that are removed, translation in both directions, also from a
// sentence that breaks off at "Harb", a language without a translation, where the words come back
// unchanged, and questions with and without a fitting note. The title shows only the number of the
// row.
test.each([
  [FIX_SYSTEM_PROMPT, 'um, call Lena, uh, today', 'Call Lena, today'],
  [TRANSLATE, '嗯，海港的试点什么时候开始？', 'When does the pilot with Harborline start?'],
  [TRANSLATE, 'Um, when does the pilot with Harb', '海港的试点什么时候开始？'],
  [`${TRANSLATE} translate it into natural Japanese.`, 'See you.', 'See you.'],
  [WITH_NOTES, 'Um, when does the pilot with Harborline start?', 'The Harborline pilot starts on January 9.'],
  [ASK_SYSTEM_PROMPT, 'Is there parking?', 'Your notes say nothing about that.'],
])('dictated words become a text that can be typed (%#)', async (instructions, said, typed) => {
  expect(await complete(instructions, said)).toBe(typed)
})

test('a document is described in its own sentences', async () => {
  const said = 'We move to the new office in May. The office has forty seats.'
  const answer = await complete('You distill documents into knowledge-base entries.', `# The move\n\n${said}`)
  expect(JSON.parse(answer)).toMatchObject({ title: 'The move', tags: ['move', 'office'], summary: said })
  // A program has no heading to take a title from, so the title is empty instead of a line of
  // code.
  const program = await complete(
    'You distill documents into knowledge-base entries.',
    'import os\n\nprint(os.name)',
  )
  expect(JSON.parse(program)).toMatchObject({ title: '' })
})

// The small server below plays the model server and records each completion request in `asked`. It
// refuses JSON mode, so the first completion can only succeed if the gateway asks again without
// it.
test('with a model server, completions are passed on in the form that such servers accept', async () => {
  const asked: Record<string, unknown>[] = []
  let refusal: [number, string] | undefined
  const server = createServer(async (request, response) => {
    // The request for the list of models is answered before `asked` is filled. Its only entry,
    // "small", is the model that the completion must name.
    if (request.url === '/v1/models') return response.end(JSON.stringify({ data: [{ id: 'small' }] }))
    const body = JSON.parse((await request.toArray()).join(''))
    asked.push(body)
    // Checked before the JSON mode, so that once `refusal` is set, each completion gets exactly
    // that status and text.
    if (refusal) return response.writeHead(refusal[0]).end(refusal[1])
    if (body.response_format) return response.writeHead(400).end('no JSON mode')
    // The thinking block before the answer has to be cut off: of the whole content, only {} may
    // reach the caller.
    response.end('{"choices":[{"message":{"content":"<think>hm</think>\\n{}"}}]}')
  })
  vi.stubEnv('OMBREL_MODEL_URL', `${await listen(server)}/v1`)

  const more = { thinking: { type: 'disabled' }, response_format: { type: 'json_object' } }
  expect(await complete('Be brief.', 'Hello', more)).toBe('{}')
  const messages = [
    { role: 'system', content: 'Be brief.' },
    { role: 'user', content: 'Hello' },
  ]
  // Only the last request counts, as the one before it was refused. `toEqual` also proves that
  // `thinking`, `response_format` and `cache` are gone.
  expect(asked.at(-1)).toEqual({ messages, model: 'small' })
  const tryToAsk = () => ask('POST', '/v1/deepseek/chat/completions', { messages })
  const unavailable = { status: 502, error: 'model_server_unavailable' }
  // The user's key is wrong, which says nothing about their account.
  refusal = [401, '{"error":"invalid key"}']
  expect(await tryToAsk()).toMatchObject(unavailable)
  refusal = [404, '{"error":"No endpoints found that support image input"}']
  // Unlike the 401, a 404 keeps its status, so the caller can tell a model that can't do something
  // from a server that can't be used.
  expect(await tryToAsk()).toMatchObject({ status: 404 })
  server.close()
  // `close` only stops new connections. The ones kept alive are ended here, so the next request
  // meets no server at all and must give the same 502 as a refused key.
  server.closeAllConnections()
  expect(await tryToAsk()).toMatchObject(unavailable)
})

test('a team is created, joined by its link and left', async () => {
  // A second user. Requests without a token argument come from the default user, who creates the
  // team and so is its admin.
  const other = tokenOf({ name: 'Jonas', email: 'jonas@northpine.example' })
  await ask('POST', '/v1/org', { name: 'Northpine' })
  expect(await ask('POST', '/v1/org', { name: 'Again' })).toMatchObject({
    status: 409,
    error: 'already_in_team',
  })
  const { invite_url } = await ask('GET', '/v1/org')
  // The link is meant for a browser; joining through the API needs only the token from its query.
  const token = new URL(String(invite_url)).searchParams.get('token')
  await ask('POST', '/v1/org/join', { token }, other)
  expect(await ask('PATCH', '/v1/org', { name: 'Mine' }, other)).toMatchObject({
    status: 403,
    error: 'admin_only',
  })
  // Jonas is a member but no admin, so the team would be left without one.
  expect(await ask('POST', '/v1/org/leave')).toMatchObject({ status: 409, error: 'last_admin' })
  expect(await ask('GET', '/v1/org/members?q=jonas')).toMatchObject({ total: 1, more: false })
})

test('a shared page can be read by its recipients until it is no longer shared', async () => {
  const other = tokenOf({ name: 'Jonas', email: 'jonas@northpine.example' })
  const share = (title: string, recipients: string[]) =>
    ask('POST', '/v1/share', {
      source_key: 'page:work/a.md',
      kind: 'page',
      title,
      markdown: '# A',
      recipients,
    })
  // The only recipient is the owner, who doesn't count as a person to share with. The list is then
  // empty, and a new share needs somebody.
  expect(await share('A', ['maya@northpine.example'])).toMatchObject({
    status: 400,
    detail: expect.stringContaining('at least one person'),
  })
  await share('A', ['jonas@northpine.example'])
  // The same `source_key` updates the share instead of adding one. The empty list is accepted this
  // time and removes nobody: Jonas still sees the page, now under its new title.
  const { id, people } = await share('A, again', [])
  expect(await ask('GET', '/v1/shared', undefined, other)).toMatchObject({
    items: [{ id, owner_email: 'maya@northpine.example', title: 'A, again' }],
  })
  expect(await ask('GET', `/v1/shared/${id}`, undefined, other)).toMatchObject({ markdown: '# A' })
  expect(await (await fetch((people as { link: string }[])[0]!.link)).text()).toContain('<h1>A, again</h1>')
  // Has to come after the link was fetched, since that visit is what `open_count` reports. An
  // empty `resend` changes nobody and just returns the current state.
  expect(await ask('POST', `/v1/share/${id}/grants`, { resend: [] })).toMatchObject({
    recipients: ['jonas@northpine.example'],
    people: [{ open_count: 1, installed: true }],
  })

  // For somebody who isn't the owner the share doesn't exist, hence 404 and not 403, even though
  // Jonas can read it. The owner's own DELETE then works, which shows that this one removed
  // nothing.
  expect(await ask('DELETE', `/v1/share/${id}`, undefined, other)).toMatchObject({ status: 404 })
  await ask('DELETE', `/v1/share/${id}`)
  expect(await ask('GET', '/v1/shared', undefined, other)).toMatchObject({ items: [] })
})

test('the vault tells which services are connected', async () => {
  const vault = (body: unknown) => ask('POST', '/functions/v1/credential-vault', body)
  await vault({ action: 'store', provider: 'notion', access_token: 'key' })
  // The status tells that a token is stored through `has_token`; the test doesn't expect the key
  // itself.
  expect(await vault({ action: 'status' })).toMatchObject({
    bindings: [{ provider: 'notion', has_token: true }],
  })
  await vault({ action: 'disconnect', provider: 'notion' })
  expect(await vault({ action: 'status' })).toMatchObject({ bindings: [] })
})

// Without these headers /health answers 200, as the test of large requests shows, so the first two
// refusals come from the foreign `Origin` and `Host` alone. A lone % can't be decoded, which must
// give a 400 and not end the gateway.
test.each([
  ['a page elsewhere', '/health', { Origin: 'https://evil.example' }, 403],
  ['another name of this machine', '/health', { Host: 'evil.example' }, 403],
  ['a damaged path', '/%', {}, 400],
  ['an answer that nobody scripted', '/stand-in/next', { 'X-Stand-In-Secret': 'guessed' }, 404],
])('%s is refused', async (_, path, headers: Record<string, string>, status) => {
  const answer = await new Promise<IncomingMessage>((done) => get(gateway.url + path, { headers }, done))
  // The body isn't needed, but it has to be drained, or the connection could stay busy while the
  // gateway closes.
  answer.resume()
  expect(answer.statusCode).toBe(status)
})

test('a damaged file with the stored state is kept under another name', async () => {
  // This test starts a second gateway with a file of its own, since the shared one is already
  // running before the file could be damaged.
  const folder = makeOwnFolder('gateway')
  const memoryFile = join(folder, 'memory.json')
  writeFileSync(memoryFile, '{"teams": [{"na')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await (await startGateway({ memoryFile })).close()
  // Takes the first entry of the folder. The pattern demands the name with the added number, and
  // the next check demands the old content, byte for byte, so nothing that could still be rescued
  // is lost.
  const [kept] = readdirSync(folder)
  expect(kept).toMatch(/^memory\.json\.bad-\d+$/)
  expect(readFileSync(join(folder, kept!), 'utf8')).toBe('{"teams": [{"na')
  removeOwnFolder(folder)
})

test('a request that is too large is refused, and the next one is answered', async () => {
  // One byte over 64 MiB, or 67,108,865 bytes. The second request proves that the refusal left the
  // gateway running.
  const body = new Blob([Buffer.alloc(64 * 1024 * 1024 + 1)])
  expect((await fetch(`${gateway.url}/v1/org`, { method: 'POST', body })).status).toBe(400)
  expect((await fetch(`${gateway.url}/health`)).status).toBe(200)
})

/**
 * The numbers are part of the input: the waiting item is number 3 although it comes first in its
 * list, and `action` must return that 3. The entry under OPEN LOOPS is already known and must not
 * be found again.
 */
const NOTES = `TODAY: 2026-01-02 — Jan 2 (Friday)
MEETING: "Pilot" on 2025-12-31 — Dec 31 (Wednesday)
SUMMARY:
1. A point
ACTION ITEMS (the user's own):
1. Send Ana the offer by Friday
WAITING ON (others owe the user):
3. Tomas Berg: send the figures by 2026-01-09
OPEN LOOPS:
- [abcdefgh] mine: 4. Something else`

/**
 * "Tomorrow" counts from the day in the first line, so 2026-01-05 gives 2026-01-06. The passport
 * has no date and gets null, the weather is no promise, and the label in brackets becomes the
 * `source`.
 */
const DAY = `THE DAY: 2026-01-05 — Jan 5 (Monday)

[chat:1] A chat
I'll call the bank tomorrow. The weather is fine.

[dictation:2]
Remind me to renew the passport.

OPEN LOOPS:
(none)`

test('open loops are found in the action items of a meeting and in the promises of a day', async () => {
  const found = async (prompt: string, given: string) => {
    const { loops } = JSON.parse(await complete(prompt, given, { response_format: { type: 'json_object' } }))
    return loops
  }
  // `toMatchObject` ignores additional fields but compares the length of an array, so a loop too
  // many fails as well. "By Friday" in a meeting on Wednesday, December 31 means January 2.
  expect(await found(MEETING_PROMPT, NOTES)).toMatchObject([
    { what: 'Send Ana the offer by Friday', kind: 'mine', who: [], due: '2026-01-02', action: 1 },
    {
      what: 'Send the figures by 2026-01-09',
      kind: 'waiting',
      who: ['Tomas Berg'],
      due: '2026-01-09',
      action: 3,
    },
  ])
  expect(await found(DAY_PROMPT, DAY)).toMatchObject([
    { what: 'Call the bank tomorrow', due: '2026-01-06', source: 'chat:1' },
    { what: 'Renew the passport', due: null, source: 'dictation:2' },
  ])
})

test('a fact of a meeting gets the name and type of the person or company that it is about', async () => {
  const prompt = "You file facts from a meeting into a personal assistant's long-term memory."
  const given =
    'FACTS:\n1. Ines is the contact at Harborline\n2. Harborline Freight runs eleven depots\n3. 林总是澜海物流的联系人'
  const { facts } = JSON.parse(await complete(prompt, given))
  // Names are made of the first four words that carry meaning: "is", "the" and "at" fall out of
  // the first, and "depots" no longer fits into the second. The first fact is about a person
  // although it also names a company. For the Chinese fact, no name is checked.
  expect(facts).toMatchObject([
    { n: 1, name: 'ines-contact-harborline', type: 'person', people: ['Ines'] },
    { n: 2, name: 'harborline-freight-runs-eleven', type: 'org', people: [] },
    { n: 3, type: 'person', people: ['林总'] },
  ])
})

// One row for each kind of lesson: a corrected spelling becomes a term, a much shorter text
// becomes a rule about length, and a removed heading becomes a rule that names the section. The
// first row expects null, so a corrected word must not also become a preference.
test.each([
  ['Tom calls Harborlein.', 'Tom calls Harborline.', [{ wrong: 'Harborlein', right: 'Harborline' }], null],
  [
    'Tom and Maya talked about the pilot.',
    'Pilot agreed.',
    [],
    { name: 'short-summaries', rule: 'Keep summaries short.' },
  ],
  [
    'A\n\n## Points\n\n- B\n\n## Questions\n\n- C',
    'A\n\n## Points\n\n- B',
    [],
    { rule: 'Leave out the section "Questions".' },
  ],
])('the change of "%s" to "%s" becomes a lesson', async (before, after, terms, preference) => {
  const prompt = 'A user edited an AI-written meeting summary by hand.'
  const lessons = JSON.parse(await complete(prompt, `BEFORE:\n${before}\n\nAFTER:\n${after}`))
  expect(lessons).toMatchObject({ terms, preference })
})

test('memories are arranged by their topics', async () => {
  const prompt = 'You arrange what a personal assistant has learned about ONE user into a page'
  // The columns are name, type, topic and text. Type person wins over the topic "work"; otherwise
  // the topic names the section, and "-" leads to the basics.
  const given = [
    'MEMORIES (3):',
    'ines | person | work | Ines is the contact | x',
    'tea | preference | - | Likes tea | x',
    'habit | preference | ombrel | Active at noon | x',
  ]
  expect(JSON.parse(await complete(prompt, given.join('\n')))).toMatchObject({
    language: 'en',
    sections: [
      { key: 'people', items: [{ text: 'Ines is the contact', ids: ['ines'] }] },
      { key: 'basics', items: [{ ids: ['tea'] }] },
      { key: 'ombrel', items: [{ ids: ['habit'] }] },
    ],
  })
})

test('at night, memories with the same words are joined, and others get search words', async () => {
  const memory = (name: string, aliases: string, body: string) =>
    `### ${name}\ntype: fact\naliases: ${aliases}\nupdated: 2026-11-02\n${body}`
  // "tea" and "oolong" differ only in the full stop, so they are joined under the first name. The
  // memory whose body is cut has the same words but must stay out, since its full text isn't
  // known. Only "lamp" lacks search words after that, and the heading below OTHER SOURCES is no
  // memory.
  const given = [
    memory('tea', '茶', 'Likes oolong tea.'),
    memory('oolong', '(none)', 'Likes oolong tea'),
    memory('lamp', '(none)', 'The lamp is blue.'),
    memory('long (body cut)', '(none)', 'Likes oolong tea'),
    'OTHER SOURCES (current state):\n\n### no memory',
  ]
  expect(JSON.parse(await complete(CURATOR_PROMPT, given.join('\n\n')))).toMatchObject({
    ops: [
      { action: 'save', name: 'tea', from: ['oolong'] },
      { action: 'alias', name: 'lamp', aliases: ['blue', 'lamp'] },
    ],
  })
})

test('a sentence to remember is stored in its own words', async () => {
  const prompt = "You file one sentence the user typed into a personal assistant's memory."
  // `toEqual` allows no additional fields. "I" stays in the text but is dropped from the name and
  // the search words.
  expect(JSON.parse(await complete(prompt, 'I like oolong tea'))).toEqual({
    name: 'like-oolong-tea',
    description: 'I like oolong tea',
    type: 'preference',
    body: 'I like oolong tea',
    aliases: ['like', 'oolong', 'tea'],
  })
})

test('during a call, its program is among the running programs', async () => {
  const change = (app: string) => ask('POST', '/call/state', { app })
  const programs = () => execFileSync('ps', ['-x', '-o', 'ppid=,comm='], { encoding: 'utf8' })
  // Tied to the process of this test as the parent, so a real call on the same machine can't make
  // the test pass or fail. With the flag `m`, the anchors fit each line of the list.
  const ownCall = new RegExp(`^ *${process.pid} CptHost$`, 'm')
  await change('Zoom')
  // The program starts and ends in its own time, so the list is read again until it fits. An empty
  // app ends the call.
  await vi.waitFor(() => expect(programs()).toMatch(ownCall))
  await change('')
  await vi.waitFor(() => expect(programs()).not.toMatch(ownCall))
})

test('recipients get an email, and only they can open their link', async () => {
  // The time in the decision must not show up in the email, and the markup in the task must arrive
  // as plain text.
  const notes = { lang: 'zh', decisions: ['涨价 [@00:10]'], actions: [{ owner: 'Ana', task: '<b>报价</b>' }] }
  // `fields` comes last and so replaces the defaults, which is how the second share gets its own
  // key and kind.
  const share = (fields: object) =>
    ask('POST', '/v1/share', { source_key: 'a', kind: 'page', title: 'A', recipients: ['a@b.co'], ...fields })
  const { people } = await share({
    markdown: '# A\n\n![](assets/a.png)',
    assets: [{ name: 'a.png', data: 'AA' }],
    require_verify: true,
  })
  await share({ source_key: 'b', kind: 'meeting', email_notes: notes, copy_to_self: true })
  // Resolving against the gateway's address lets it read both the relative paths of the mail list
  // and the complete link of a recipient.
  const read = async (address: string) => (await fetch(new URL(address, gateway.url))).text()
  const mails = [...(await read('/mail')).matchAll(/\/mail\/[^"]+/g)]
  // The list begins with the newest: the second share sent its email and then the copy to the
  // owner, so the copy is first and the invitation to the first share is last.
  const [copy, sent, invitation] = await Promise.all(mails.map(([address]) => read(address)))
  expect(copy).toContain('To maya@northpine.example')
  expect(sent).toMatch(/会议纪要: A.*涨价<.*<strong>Ana<\/strong> &lt;b&gt;报价/s)
  const [{ link }] = people as [{ link: string }]
  expect(invitation).toContain(`href="${link}"`)
  // The same link gives three results: without an address it asks for one, a wrong address is
  // refused, and the right one opens the page even with a capital letter. The picture is then part
  // of the page as data, since its relative path would lead nowhere.
  expect(await read(link)).toContain('Confirm your address')
  expect(await read(`${link}?email=b@b.co`)).toContain('not shared with that address')
  expect(await read(`${link}?email=A@b.co`)).toContain('src="data:')
})
