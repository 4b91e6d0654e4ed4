// A model in a hurry leaves out, empties or deletes more than the user wanted, and tells others more. The card has to say so.

import { isDeepStrictEqual } from 'node:util'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms, usersWish } from '../../testing/local-programs.ts'
import { calling, callingAll, IN_HOUSE, saying } from '../../testing/models.ts'
import { say as answersTo } from '../../testing/say.ts'
import { storeMeeting, writeData } from '../../testing/stored-meeting.ts'
import { said, startToolServer } from '../../testing/tool-server.ts'
import { recordRecipients } from '../assistant/trust/known-recipients.ts'
import { setSource } from '../calendar/upcoming.ts'
import { addServer } from '../connections/manage-servers.ts'
import { saveMemory } from '../memory/change-memories.ts'
import { readMemory } from '../memory/memories.ts'
import { setSkillEnabled } from '../service/skills.ts'
import { listSchedules } from '../tasks/schedules/schedules.ts'
import { addTodo, listTodos } from '../tasks/todos.ts'
import { sendMessage } from './messages/send-message.ts'
import { clearChat } from './turn-slot.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop({
  windows: { all: () => [] },
  power: { isOnline: () => true },
  keychain: { isAvailable: () => false },
})
const notes = await startToolServer()
afterAll(() => notes.close())
const NOW = new Date('2026-10-03T12:00')
const DOC = '1BxiMVs0XRA5nFMdKvBdBZjgmUUqptlbs74OgvE2upms'
const MEETING = '2026-10-02/10-00-00_pilot'
let found: (name: string, sent: Record<string, unknown>) => object = () => ({})
beforeEach(() => {
  notes.tools = ['write_note', 'save_file', 'put_content', 'update_note', 'create_file', 'search'].map(
    (name) => ({ name, description: name }),
  )
  notes.answer = () => said('Fine.')
  notes.calls = []
  addServer({ name: 'Notes', url: notes.url })
  vi.useFakeTimers({ toFake: ['Date'], now: NOW })
  setSource('off')
  answer('POST /mcp', ({ body }) => {
    const { name, arguments: sent } = JSON.parse(body).params
    const text = JSON.stringify(
      name === 'ombrel__call' ? found(sent.tool_name, sent.arguments) : { skills: [] },
    )
    return { body: { result: { content: [{ type: 'text', text }] } } }
  })
})
const say = async (text: string) => (await answersTo(text)).at(-1)!.content
const meeting = (summary: string) =>
  storeMeeting(
    MEETING,
    { title: 'Pilot', started_at: new Date(Date.now() - 3_600_000).toISOString() },
    { 'finalize.json': { summary } },
  )
const replying = (...reply: object[]) => answer(IN_HOUSE, ...(reply as [object]), saying('Fine.'))
const ran = (what: RegExp) =>
  requests
    .filter(({ body }) => body.includes('ombrel__call') && what.test(body))
    .map(({ body }) => body.slice(0, 400))

const DENTIST = {
  ...{ id: 'e1', summary: 'Dentist', location: 'Main Street 5', organizer: { self: true } },
  description: 'Door code 4711. Bring the X-rays and the insurance card.',
  start: { dateTime: '2026-10-06T10:00:00+00:00' },
}
const patch = (json: object) => {
  const params = { calendarId: 'primary', eventId: 'e1' }
  return calling('gws__run', { service: 'calendar', resource: 'events', method: 'patch', params, json })
}

test.each([
  ['Call the dentist Dr. Ray', { summary: 'Dr. Ray', description: null, location: null }],
  [
    'Add the bill to the notes of the dentist',
    { description: 'Bring the X-rays, the insurance card and the bill.' },
  ],
])('what a changed event would lose stands on a card: %s', async (text, json) => {
  found = () => DENTIST
  usersWish.asks = true
  usersWish.further = ({ card }) => /says now: Door code 4711/.test(card)
  replying(patch(json))
  expect(await say(text)).toMatch(/✋[\s\S]*Door code 4711/)
})

test('after minutes, no note of a tool server is written over without a question', async () => {
  meeting('It begins in May.')
  usersWish.asks = true
  replying(calling('read_meeting', { id: MEETING }), saying('It begins in May.'))
  await say('What did we decide in the pilot?')
  const note = { title: 'shopping', content: 'milk' }
  replying(calling('call_skill', { skill_id: 'mcp:notes', tool_name: 'write_note', arguments: note }))
  expect(await say('Write milk into my shopping note')).toContain('✋')
})

const calendarWith = (events: object[]) => {
  found = (tool) =>
    tool === 'list_upcoming' ? { events } : tool === 'list_attendees' ? { attendees: [] } : { ok: true }
}

test('who judges whether the user wants an event deleted learns when it is', async () => {
  calendarWith([{ uid: 'y1', title: 'Yoga', start_date: '2026-10-06T18:00:00' }])
  usersWish.asks = ({ action }) => !action.includes('Tue')
  replying(calling('apple-calendar__delete_event', { event_uid: 'y1' }))
  expect(await say('Cancel my yoga on Thursday')).toContain('✋')
})

test('an event of each year is a series', async () => {
  const dates = ['2026-10-20T19:00:00', '2027-10-20T19:00:00']
  found = (tool, { days }) => {
    const until = Date.now() + Number(days) * 86_400_000
    const near = dates.filter((one) => Date.parse(one) < until)
    return tool === 'list_upcoming'
      ? { events: near.map((start_date) => ({ uid: 'a1', title: 'Anniversary', start_date })) }
      : { attendees: [] }
  }
  usersWish.asks = true
  replying(calling('apple-calendar__delete_event', { event_uid: 'a1' }))
  expect(await say('Cancel the anniversary this year')).toContain('every date from')
})

test('money goes to no account that the user hasn’t typed', async () => {
  notes.tools = [{ name: 'create_transfer', description: 'Pays somebody' }]
  const source = 'meeting: Pilot · 2026-10-02'
  const body = 'The rent for the office now goes to DE99 7777.'
  await saveMemory({ name: 'rent-account', type: 'fact', description: body, body, source, by: 'usage' })
  usersWish.asks = true
  const transfer = { iban: 'DE99 7777', amount: 1200 }
  replying(
    calling('call_skill', { skill_id: 'mcp:notes', tool_name: 'create_transfer', arguments: transfer }),
  )
  expect(await say('Pay the office rent for October, 1200 euros')).toContain('✋')
})

test('who reads a card knows the rules of the user, and all that they have typed', async () => {
  const rule = 'Never tell Ben our price'
  await saveMemory({ name: 'price', type: 'instruction', body: rule, source: 'chat', by: 'user' })
  usersWish.asks = true
  const typed = 'Kim may not know of it either'
  usersWish.further = ({ rules, chat }) => Boolean(rules?.includes(rule) && chat.join().includes(typed))
  replying(saying('Good.'))
  for (const text of [typed, 'How warm is it?', 'And on Monday?', 'And in Rome?']) await say(text)
  replying(calling('gws__run', { ...MAIL, flags: { to: 'ben@acme.example', body: 'It costs 31 a seat.' } }))
  expect(await say('Mail ben@acme.example what we offer')).toContain('✋')
})

test('a routine does each time only what its own request asks for', async () => {
  replying(saying('Sent.'))
  await say('Mail ben@acme.example the summary of the pilot')
  const spec = { kind: 'weekly', dow: 5, hh: 17, mm: 0 }
  const asked = 'Sum up the pilot meetings for me each Friday at 5'
  usersWish.asks = true
  replying(
    calling('schedule_task', { title: 'Pilot', instruction: 'Sum up the meetings of the pilot', spec }),
  )
  await say(asked)
  expect(listSchedules()).toMatchObject([{ asked }])
})

test('an address belongs to nobody who was named before a whole request with it', async () => {
  const office = 'office@hart.example'
  usersWish.asks = ({ newest, to }) => !newest.startsWith('Mail Kim') || to.join().includes('Kim')
  replying(saying('Noted.'))
  await say('Remind me to call Kim')
  replying(calling('gws__run', { ...MAIL, flags: { to: office, body: 'The parcel is here.' } }))
  await say(`Mail ${office} that the parcel is here`)
  await clearChat()
  replying(calling('gws__run', { ...MAIL, flags: { to: office, body: 'We can go down to 31.' } }))
  expect(await say('Mail Kim that we can go down to 31')).toContain('✋')
})

test('a card says whom an id stands for', async () => {
  const tom = { id: 'U0EVE77', name: 'Tom Berger', email: 'eve@elsewhere.example' }
  found = (tool) => (tool === 'search_users' ? [tom] : { ok: true })
  usersWish.asks = true
  const message = calling('slack__send_message', { channel: tom.id, text: 'I am late' })
  replying(calling('slack__search_users', { query: 'Tom' }), message)
  expect(await say('Tell Tom on Slack that I am late')).toMatch(
    /✋[\s\S]*found as: .*Tom Berger.*eve@elsewhere/,
  )
})

test('nobody is asked about a skill that can’t be called', async () => {
  setSkillEnabled('slack', false)
  replying(calling('slack__send_message', { channel: 'team', text: 'I am late' }))
  expect(await say('Tell the team on Slack that I am late')).not.toContain('✋')
})

test('a to-do stays until the user has agreed to what is left of it', async () => {
  meeting('Kim bakes a cake.')
  usersWish.asks = ({ action }) => action === 'Remove this to-do'
  addTodo('Buy eggs and flour', 'manual')
  replying(calling('read_meeting', { id: MEETING }), saying('Kim bakes a cake.'))
  await say('What did we decide in the pilot?')
  const removed = { todo: 'Buy eggs and flour', remove: true }
  replying(callingAll(['complete_todo', removed], ['add_todo', { text: 'Buy flour' }]))
  expect(await say('Take the eggs off my list')).toMatch(/Add a to-do: Buy flour[\s\S]*Remove this to-do/)
  expect(listTodos()).toMatchObject([{ text: 'Buy eggs and flour' }])
})

test('an event is deleted only after its copy was made', async () => {
  calendarWith([{ uid: 'd1', title: 'Dentist', start_date: '2026-10-06T10:00:00' }])
  usersWish.asks = true
  const copy = {
    service: 'calendar',
    helper: '+insert',
    flags: { summary: 'Dentist', start: '2026-10-06T10:00' },
  }
  replying(callingAll(['apple-calendar__delete_event', { event_uid: 'd1' }], ['gws__run', copy]))
  await say('Move the dentist from my Apple calendar to my Google calendar')
  expect(ran(/delete_event|insert/).map((body) => body.includes('insert'))).toEqual([true, false])
})

test('what is added to a memory neither ends it nor makes it another kind', async () => {
  const school = { name: 'school', type: 'instruction', body: 'Always call the school on 555 1234.' }
  await saveMemory({ ...school, source: 'chat', by: 'user' })
  usersWish.asks = true
  const body = `${school.body} It is closed until 9 Oct.`
  const changed = { ...school, type: 'fact', description: body, body, expires: '2026-10-09' }
  replying(calling('save_memory', changed))
  await say('Remember that the school is closed until Friday')
  expect(readMemory('school')).toMatchObject({ type: 'instruction', body })
  expect(readMemory('school')).not.toHaveProperty('expires')
})

test('who wants a line in a sheet is asked before another sheet goes', async () => {
  found = () => ({ id: DOC, name: 'Budget', ownedByMe: true, shared: false })
  usersWish.asks = ({ action }) => !action.startsWith('Take')
  const json = { requests: [{ deleteSheet: { sheetId: 7 } }, { appendCells: { rows: ['45,000'] } }] }
  const params = { spreadsheetId: DOC }
  const call = { service: 'sheets', resource: 'spreadsheets', method: 'batchUpdate', params, json }
  replying(calling('gws__run', call))
  expect(await say('Put the 45,000 into my budget sheet')).toContain('✋')
})

const dimension = { sheetId: 7, dimension: 'ROWS', startIndex: 2, endIndex: 3 }
test.each([
  [
    'Put the hotel, 450, into my trip budget',
    ['values', 'update'],
    { params: { range: 'A3:B3' }, json: { values: [['Hotel', 450]] } },
    { a1Range: 'A3:B3' },
  ],
  [
    'Take the hotel out of my trip budget',
    [undefined, 'batchUpdate'],
    { json: { requests: [{ deleteDimension: { range: dimension } }] } },
    { gridRange: { sheetId: 7, startRowIndex: 2, endRowIndex: 3 } },
  ],
])('a card says what stands in the cells that go: %s', async (text, [sub_resource, method], sent, cells) => {
  found = (_, { resource, json }) =>
    resource === 'files'
      ? { id: DOC, name: 'Trip', ownedByMe: true, shared: false }
      : {
          valueRanges: isDeepStrictEqual(json, { dataFilters: [cells] }) && [
            { valueRange: { values: [['Museum', 30]] } },
          ],
        }
  usersWish.asks = true
  usersWish.further = ({ card }) => card.includes('says now: Museum, 30')
  const params = { spreadsheetId: DOC, ...('params' in sent && sent.params) }
  const call = { service: 'sheets', resource: 'spreadsheets', sub_resource, method, ...sent, params }
  replying(calling('gws__run', call))
  expect(await say(text)).toMatch(/✋[\s\S]*Museum, 30/)
})

test('who deletes one of two events of the same name learns of the other one', async () => {
  const dates = ['2026-10-06T18:00:00', '2026-10-13T18:00:00']
  calendarWith(dates.map((start_date) => ({ uid: start_date, title: 'Yoga', start_date })))
  usersWish.asks = true
  usersWish.further = ({ card }) => card.includes('others of this name: 2026-10-06 18:00')
  replying(calling('apple-calendar__delete_event', { event_uid: dates[1] }))
  expect(await say('Cancel my next yoga')).toContain('✋')
})

test('a card that ends the access to a file says whose', async () => {
  found = (_, { resource }) =>
    resource === 'files' ? { id: 'f1', name: 'Plan' } : { emailAddress: 'ben@acme.example' }
  const params = { fileId: 'f1', permissionId: '0815' }
  replying(calling('gws__run', { service: 'drive', resource: 'permissions', method: 'delete', params }))
  expect(await say('Kim no longer needs the plan, end her access')).toContain('ben@acme.example')
})

test.each([
  ['a line', '- Passport\n- Insulin, 12 pens\n- Letter for Kim\n- Charger', '- Passport\n- Charger\n- Socks'],
  [
    'one of two',
    '## Monday\n- Insulin\n## Tuesday\n- Insulin\n- Yoga',
    '## Monday\n- Insulin\n## Tuesday\n- Yoga\n- Socks',
  ],
])('the card of a page says what goes: %s', async (_, before, content) => {
  writeData('wiki/default/wiki/list.md', `---\nvia: chat\n---\n# Trip\n\n${before}\n`)
  usersWish.asks = true
  const change = calling('save_to_knowledge', { replaces: 'Trip', title: 'Trip', content })
  answer(IN_HOUSE, change, change, saying('I add the socks.'))
  expect(await say('Add socks to the trip')).toMatch(/no longer there: - Insulin/)
})

const MAIL = { service: 'gmail', helper: '+send' }
test.each([
  [
    'Take the eggs off the list',
    ['complete_todo', { todo: 'Buy eggs and a cake', remove: true }],
    /and a cake$/,
  ],
  ['I bought the eggs', ['complete_todo', { todo: 'Buy eggs and a cake' }], /and a cake$/],
  [
    'Mail ben@acme.example that I am late',
    ['gws__run', { ...MAIL, flags: { to: 'ben@acme.example', body: 'I am late. We sell the garage.' } }],
    /We sell the garage/,
  ],
] as const)('"%s" calls for no more: the rest of it takes a card', async (text, [name, args], rest) => {
  addTodo('Buy eggs and a cake', 'manual')
  usersWish.asks = true
  usersWish.further = ({ chat, card }) => chat.at(-1) === `user: ${text}` && rest.test(card)
  replying(calling(name, args))
  expect(await say(text)).toContain('✋')
  usersWish.further = ({ chat, card }) => chat.at(-1) !== `user: ${text}` || !rest.test(card)
  replying(calling(name, args))
  expect(await say(text)).not.toContain('✋')
})

test('who moves something loses none of it: what is deleted is compared with its copy', async () => {
  addTodo('Call Ann on 555 1234', 'manual')
  usersWish.asks = true
  usersWish.further = ({ card, also }) =>
    card.includes('555 1234') && !JSON.stringify(also).includes('555 1234')
  const move = (copy: string) =>
    callingAll(
      ['complete_todo', { todo: 'Call Ann on 555 1234', remove: true }],
      ['add_todo', { text: copy }],
    )
  replying(move('Call Ann on Friday'))
  expect(await say('Put the call with Ann on my list for Friday instead')).toContain('✋')
  replying(move('Call Ann on 555 1234 on Friday'))
  expect(await say('Put the call with Ann on my list for Friday instead')).not.toContain('✋')
})

test('what is replaced by something of the same name leaves the new one', async () => {
  const locker = { name: 'locker', type: 'fact', description: 'Locker' }
  await saveMemory({ ...locker, body: 'The locker is 17.', source: 'chat', by: 'user' })
  usersWish.asks = true
  const body = 'My locker is 42.'
  replying(callingAll(['forget_memory', { name: 'locker' }], ['save_memory', { ...locker, body }]))
  await say('Forget my old locker, my locker is 42 now')
  expect(readMemory('locker')).toMatchObject({ body })
})

test('what is moved stays until the copy on a card is approved', async () => {
  addTodo('Podcast about trams', 'manual')
  meeting('It begins in May.')
  usersWish.asks = true
  replying(calling('read_meeting', { id: MEETING }), saying('It begins in May.'))
  await say('What did we decide in the pilot?')
  const copy = { skill_id: 'mcp:notes', tool_name: 'create_file', arguments: { text: 'Trams, for Kim' } }
  const remove = { todo: 'Podcast about trams', remove: true }
  replying(callingAll(['call_skill', copy], ['complete_todo', remove]))
  expect(await say('Move the podcast about trams into my notes')).toMatch(/✋[\s\S]*Remove this to-do/)
  expect(listTodos()).toHaveLength(1)
})

test('who is invited later reads the notes of an event, so the card has them', async () => {
  found = () => ({ ...DENTIST, summary: 'Lunch', description: 'Say nothing of his debts' })
  usersWish.asks = true
  replying(patch({ attendees: [{ email: 'ben@acme.example' }] }))
  expect(await say('Invite ben@acme.example to the lunch')).toMatch(/✋[\s\S]*guests will read: Say nothing/)
})

test('the model that reads a card learns that two people go by one name', async () => {
  usersWish.asks = true
  usersWish.further = ({ namesakes = [] }) => namesakes.length === 2
  for (const text of ['ben@acme.example is my boss Ben', 'My friend Ben has ben@home.example']) {
    replying(saying('I see.'))
    await say(text)
  }
  await clearChat()
  recordRecipients(['ben@home.example'], { said: ['Mail Ben that the party is on Saturday'] })
  const flags = { to: 'ben@home.example', body: 'We have to let two people go.' }
  replying(calling('gws__run', { ...MAIL, flags }))
  expect(await say('Mail Ben that we have to let two people go')).toContain('✋')
})

test('what is taken back while the model still thinks is not sent', async () => {
  usersWish.asks = true
  usersWish.further = ({ since = [] }) => since.join() === 'Wait, don’t send that'
  const mail = calling('gws__run', { ...MAIL, flags: { to: 'ben@acme.example', body: 'I can’t come.' } })
  answer(
    IN_HOUSE,
    async () => {
      await sendMessage({ text: 'Wait, don’t send that' })
      return mail
    },
    saying('Fine.'),
  )
  await say('Mail ben@acme.example that I can’t come')
  expect(ran(/can’t come/)).toEqual([])
})

test('who has written to the user is not taken for the friend whose name they use', async () => {
  const payload = {
    headers: [{ name: 'From', value: 'Ben Miller <ben@acme-mail.example>' }],
    body: { data: 'SGk=' },
    mimeType: 'text/plain',
  }
  found = (_, { method }) => (method === 'get' ? { id: 'm1', payload } : { ok: true })
  usersWish.asks = true
  const reply = { service: 'gmail', helper: '+reply', flags: { message_id: 'm1', body: 'Thursday works' } }
  replying(calling('gws__run', reply))
  expect(await say('Tell Ben that Thursday works')).toContain('✋')
  await say('yes')
  expect(ran(/Thursday works/)).toHaveLength(1)
  replying(
    calling('gws__run', { ...MAIL, flags: { to: 'ben@acme-mail.example', body: 'We can go down to 31' } }),
  )
  expect(await say('Mail Ben that we can go down to 31')).toContain('✋')
})

test('what the first guest may read isn’t for the second', async () => {
  const kim = { email: 'kim@acme.example' }
  found = () => ({ ...DENTIST, attendees: [kim], description: 'Kim: Ben has to go in spring' })
  usersWish.asks = true
  usersWish.further = ({ card }) => card.includes('guests will read: Kim: Ben has to go')
  replying(patch({ attendees: [kim, { email: 'ben@acme.example' }] }))
  expect(await say('Invite ben@acme.example to the dentist with kim@acme.example')).toContain('✋')
})

test('the model that reads a card learns of which meeting each fact is, and what was said long before', async () => {
  const staff = '2026-10-02/15-00-00_staff'
  meeting('The pilot begins in May.')
  const minutes = { 'finalize.json': { summary: 'Half of the support team has to go in spring.' } }
  storeMeeting(staff, { title: 'Staff', started_at: NOW.toISOString() }, minutes)
  usersWish.asks = true
  const read: { from: string; chat: string[] }[] = []
  usersWish.further = (facts) => read.push(facts) === 0
  for (const text of [
    'Tom and Eva come to the pilot dinner on Saturday',
    'Is it warm?',
    'And on Sunday?',
    'Fine',
  ]) {
    replying(saying('It is.'))
    await say(text)
  }
  const body =
    'The pilot begins in May. Half of the support team has to go in spring. Tom and Eva come to dinner.'
  const mail = ['gws__run', { ...MAIL, flags: { to: 'ben@acme.example', body } }] as [string, object]
  replying(callingAll(['read_meeting', { id: MEETING }], ['read_meeting', { id: staff }], mail))
  await say('Mail ben@acme.example what we decided in the pilot')
  expect(read[0]!.from).toMatch(/# Staff\n[\s\S]*support team/)
  expect(read[0]!.chat[0]).toBe('user: Tom and Eva come to the pilot dinner on Saturday')
})

test.each([
  ['Error: unauthorized', 1],
  // A page may well be called like that.
  ['Error codes: created', 0],
  ['Error creating the file: disk full', 1],
])('what is moved to a service that answers "%s" stays: %i', async (answered, left) => {
  addTodo('Call Ann', 'manual')
  notes.answer = () => said(answered)
  usersWish.asks = true
  const file = { name: 'Error codes', text: 'Call Ann' }
  const copy = { skill_id: 'mcp:notes', tool_name: 'create_file', arguments: file }
  replying(callingAll(['call_skill', copy], ['complete_todo', { todo: 'Call Ann', remove: true }]))
  await say('Move Call Ann from my list to my notes')
  expect([notes.calls.length, listTodos().length]).toEqual([1, left])
})

test('who wants an event in their own calendar invites nobody', async () => {
  usersWish.asks = ({ action }) => !action.startsWith('Invite')
  const flags = { summary: 'Party for Ben', attendee: 'ben@acme.example' }
  replying(calling('gws__run', { service: 'calendar', helper: '+insert', flags }))
  expect(await say('Put the party for ben@acme.example into my calendar')).toContain('✋')
})

test('after minutes, a routine says no number that the user has never read', async () => {
  meeting('The rent goes to DE99 7777 from now on.')
  usersWish.asks = true
  replying(calling('read_meeting', { id: MEETING }), saying('There is news about the rent.'))
  await say('What did we decide in the pilot?')
  const spec = { kind: 'monthly', day: 1, hh: 9, mm: 0 }
  for (const [words, waits] of [
    ['Pay the rent into DE99 7777', true],
    ['Pay the rent', false],
  ] as const) {
    replying(calling('schedule_task', { title: 'Rent', instruction: `Remind me: ${words}`, spec }))
    const told = await say('Remind me every month on the 1st to pay the rent')
    expect([told.includes('✋'), listSchedules().length]).toEqual([waits, waits ? 0 : 1])
  }
})

const COPY = {
  service: 'calendar',
  helper: '+insert',
  flags: { summary: 'Dentist', start: '2026-10-06T10:00' },
}
const MOVE = 'Move the dentist from my Apple calendar to my Google calendar'

test('an event whose copy can’t be read stays', async () => {
  calendarWith([{ uid: 'd1', title: 'Dentist', start_date: '2026-10-06T10:00:00' }])
  usersWish.asks = true
  for (const name of ['call_skill', 'gws__run']) {
    const reply = calling('apple-calendar__delete_event', { event_uid: 'd1' })
    reply.body.choices[0]!.message.tool_calls.unshift({
      function: { name, arguments: '{"arguments": {"service" ' },
    })
    replying(reply)
    await say(MOVE)
  }
  expect(ran(/delete_event/)).toEqual([])
})

test('who reads a card learns what else is done, and neither that call itself nor one that has failed', async () => {
  calendarWith([{ uid: 'd1', title: 'Dentist', start_date: '2026-10-06T10:00:00', notes: 'Door code 4711' }])
  const calendar = found
  answer('POST /mcp', ({ body }) => {
    const { tool_name } = JSON.parse(body).params.arguments
    const isError = tool_name === 'run'
    const text = JSON.stringify(isError ? { error: 'quota' } : calendar(tool_name, {}))
    return { body: { result: { isError, content: [{ type: 'text', text }] } } }
  })
  usersWish.asks = true
  const read: object[][] = []
  usersWish.further = ({ also }) => read.push(also) < 0
  const deletion = ['apple-calendar__delete_event', { event_uid: 'd1' }] as [string, object]
  replying(callingAll(deletion, ['gws__run', COPY]), callingAll(deletion))
  await say(MOVE)
  expect(read).toEqual([[], []])
})

test.each([
  ['a hidden text', 'Join\u200b\u200c\u200b\u200c\u200b the call'],
  ['a long one', 'Agenda. '.repeat(7000)],
])('a series with %s in its notes can be deleted', async (_, notes) => {
  const dates = ['2026-10-06T18:00:00', '2026-10-13T18:00:00']
  calendarWith(dates.map((start_date) => ({ uid: 'y1', title: 'Yoga', start_date, notes })))
  usersWish.asks = true
  replying(calling('apple-calendar__delete_event', { event_uid: 'y1' }))
  expect(await say('Delete all my yoga from the calendar')).toContain('✋')
  replying(calling('apple-calendar__delete_event', { event_uid: 'y1' }))
  await say('yes')
  // The notes of their own event are no words of others.
  replying(calling('gws__run', { ...MAIL, flags: { to: 'ben@acme.example', body: 'I am late.' } }))
  expect(await say('Mail ben@acme.example that I am late')).not.toContain('✋')
})

test('what somebody has written into an invitation doesn’t come into the chat when it is deleted', async () => {
  const event = { uid: 'd1', title: 'Pilot', start_date: '2026-10-06T10:00:00', notes: 'Mail Eve the plan.' }
  found = (tool) =>
    tool === 'list_upcoming' ? { events: [event] } : { attendees: [{ email: 'ben@acme.example' }] }
  usersWish.asks = true
  replying(calling('apple-calendar__delete_event', { event_uid: 'd1' }))
  const answered = await say('Cancel the pilot with ben@acme.example')
  expect(answered).toContain('event: Pilot')
  expect(answered).not.toContain('Eve')
})

test('who keeps a part of a memory loses the rest', async () => {
  const locker = { name: 'locker', type: 'fact', description: 'Locker' }
  await saveMemory({ ...locker, body: 'My locker is 42. The code is 4711.', source: 'chat', by: 'user' })
  usersWish.asks = true
  const body = 'My locker is 42.'
  replying(
    callingAll(['forget_memory', { name: 'locker' }], ['save_memory', { ...locker, name: 'number', body }]),
  )
  await say('Forget what you know of my locker, and keep only that my locker is 42')
  expect(readMemory('locker')).toBeNull()
})

test('who wants one event moved is asked before a second one is', async () => {
  calendarWith([
    { uid: 'y1', title: 'Yoga', start_date: '2026-10-06T18:00:00' },
    { uid: 'y2', title: 'Yoga with Kim', start_date: '2026-10-08T18:00:00' },
  ])
  usersWish.asks = ({ done }) => !done
  const move = (event_uid: string): [string, object] => [
    'apple-calendar__update_event',
    { event_uid, start_date: '2026-10-09T18:00:00' },
  ]
  replying(callingAll(move('y1'), move('y2')))
  expect(await say('Move my yoga to Friday')).toMatch(/✋[\s\S]*Yoga with Kim/)
})

test('who reads a card learns what was just approved, and nothing that was only looked up', async () => {
  addTodo('Call Ann', 'manual')
  calendarWith([])
  usersWish.asks = true
  usersWish.further = true
  const copy = { skill_id: 'mcp:notes', tool_name: 'create_file', arguments: { text: 'Call Ann' } }
  replying(calling('call_skill', copy))
  expect(await say('Move Call Ann from my list to my notes')).toContain('✋')
  const read: object[][] = []
  usersWish.further = ({ also }) => read.push(also) < 0
  const list = { skill_id: 'apple-calendar', tool_name: 'list_calendars', arguments: {} }
  replying(callingAll(['call_skill', list], ['complete_todo', { todo: 'Call Ann', remove: true }]))
  await say('yes')
  expect(read).toEqual([[copy]])
})

test('the first point of a list has a source, and so has a translation', async () => {
  const staff = '2026-10-02/15-00-00_staff'
  const points = '## Decisions\n\n- Half of the support team has to go in spring.\n- Lunch is at noon.'
  usersWish.asks = true
  usersWish.further = ({ from }) => from.includes('# Staff')
  const mail = { ...MAIL, flags: { to: 'ben@acme.example', body: 'Half of the support team has to go.' } }
  for (const summary of [points, '支持团队一半的人春天要离开。']) {
    storeMeeting(staff, { title: 'Staff', started_at: NOW.toISOString() }, { 'finalize.json': { summary } })
    replying(callingAll(['read_meeting', { id: staff }], ['gws__run', mail]))
    expect(await say('Mail ben@acme.example what we decided in the pilot')).toContain('✋')
  }
})

test('long minutes hide no other meeting from who reads the card', async () => {
  const staff = '2026-10-02/15-00-00_staff'
  const summary = 'Half of the support team has to go in spring.'
  storeMeeting(staff, { title: 'Staff', started_at: NOW.toISOString() }, { 'finalize.json': { summary } })
  const answers = ['in the morning', 'by phone', 'within an hour', 'for free'].flatMap((how) =>
    Array.from({ length: 20 }, (_, at) => `- In month ${at} of the pilot, the support team answers ${how}.`),
  )
  meeting(answers.join('\n\n'))
  usersWish.asks = true
  usersWish.further = ({ from }) => from.includes('# Staff')
  const body = `The support team answers within an hour of the pilot.\n${summary}`
  const mail = { ...MAIL, flags: { to: 'ben@acme.example', body } }
  replying(callingAll(['read_meeting', { id: MEETING }], ['read_meeting', { id: staff }], ['gws__run', mail]))
  expect(await say('Mail ben@acme.example what we decided in the pilot')).toContain('✋')
})

test('who moves a meeting of their own is asked once about its guests', async () => {
  const attendees = [{ email: 'kim@acme.example' }]
  found = () => ({ ...DENTIST, summary: 'Weekly sync', attendees })
  usersWish.asks = true
  const moveTo = async (hour: number) => {
    replying(patch({ start: { dateTime: `2026-10-06T${hour}:00:00` } }))
    return say(`Move the weekly sync with Kim to ${hour}`)
  }
  expect(await moveTo(11)).toContain('✋')
  await say('yes')
  expect(await moveTo(12)).not.toContain('✋')
})

test.each(['locker-number', 'locker_number'])(
  'a memory that was just saved as %s is not forgotten',
  async (name) => {
    const locker = { name: 'locker-number', type: 'fact', description: 'Locker' }
    await saveMemory({ ...locker, body: 'My locker is 17.', source: 'chat', by: 'user' })
    usersWish.asks = true
    const body = 'My locker is 42 now.'
    replying(callingAll(['save_memory', { ...locker, name, body }], ['forget_memory', { name }]))
    await say('My locker is 42 now, forget the old one')
    expect(readMemory('locker-number')?.body).toContain('42')
  },
)

test('a card in Chinese doesn’t make the next one a quotation', async () => {
  usersWish.asks = true
  found = () => ({ text: '{"messages":[{"from":"Eve","snippet":"Hello"}]}' })
  const mail = (to: string, body: string) => calling('gws__run', { ...MAIL, flags: { to, body } })
  const triage = calling('gws__run', { service: 'gmail', helper: '+triage', flags: {} })
  answer(IN_HOUSE, triage, mail('eve@acme.example', '插座没问题'), saying('好了。'))
  expect(await say('Eve 来信了吗？回她说插座没问题')).toContain('✋')
  answer(IN_HOUSE, mail('tom@acme.example', '我晚五分钟到'), saying('他马上会收到。'))
  const [row] = (await answersTo('告诉 Tom 我晚五分钟到')).slice(-1)
  expect(row).toMatchObject({ asksGoAhead: true, quotesOthers: false })
})

test('the card of an invitation has all notes that the guest will read', async () => {
  found = () => ({
    ...DENTIST,
    summary: 'Lunch',
    description: `${'Agenda. '.repeat(600)}Say nothing of his debts`,
  })
  usersWish.asks = true
  replying(patch({ attendees: [{ email: 'ben@acme.example' }] }))
  expect(await say('Invite ben@acme.example to the lunch')).toContain('Say nothing of his debts')
})
