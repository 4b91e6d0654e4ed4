// A page that acts as the user's phone. It shows the to-dos that Ombrel has sent through the gateway, and sends changes back.
// Below, it can send meetings and articles.

import { randomUUID } from 'node:crypto'
import { decryptFile, encryptFile, itemKey, keyId } from '../../src/main/account/sync-envelope.ts'
import { MACHINE_LANGUAGE, say } from '../machine-language.ts'
import { html, json, type Routes } from '../serving.ts'
import type { Account } from '../tokens.ts'
import { signedIn, syncKeyOf } from './account.ts'
import { page, SIGN_IN_FIRST, withUser } from './pages.ts'
import { SENDING_SCRIPT, sendingBody, sendingRoutes } from './phone-sending.ts'
import type { HostedMemory } from './state.ts'

/**
 * The texts from `waiting` on are put between single quotes in SCRIPT, so they must not contain an
 * apostrophe or a line break. The ones before are used in the HTML.
 */
const TEXTS = {
  en: {
    todos: 'To-dos',
    loading: 'Looking for your to-dos…',
    newTodo: 'New to-do',
    add: 'Add',
    waiting: 'Your computer fetches what you did here within two minutes.',
    notYet: 'Nothing here yet. Ombrel sends your to-dos half a minute after its start.',
    upToDate: 'Up to date.',
    nothing: 'Nothing to do.',
    offline: 'No connection.',
  },
  zh: {
    todos: '待办',
    loading: '正在读取你的待办…',
    newTodo: '新待办',
    add: '添加',
    waiting: '你的电脑会在两分钟内取走你在这里的改动。',
    notYet: '这里还没有内容。Ombrel 启动半分钟后会发来你的待办。',
    upToDate: '已是最新。',
    nothing: '没有待办。',
    offline: '没有连接。',
  },
}
const texts = TEXTS[MACHINE_LANGUAGE]

/**
 * These rules also apply to the forms of sendingBody, which is put after this on the same page.
 * The script finds its elements by the ids and takes the first `ul`. The rule for a checked box
 * needs the `span` directly after the box, as `item` builds it.
 */
const BODY = `
<style>
  ul { list-style: none; margin: 0 0 20px; padding: 0; }
  li + li { border-top: 1px solid var(--line); }
  li label { display: flex; gap: 12px; margin: 0; padding: 12px 0; font-size: 15px; font-weight: 400; cursor: pointer; }
  li input { flex: none; width: 18px; height: 18px; margin: 3px 0 0; accent-color: var(--accent); cursor: pointer; }
  li span { min-width: 0; overflow-wrap: anywhere; }
  li small { display: block; color: var(--muted); font-size: 13px; }
  :checked + span { color: var(--muted); text-decoration: line-through; }
  form { display: flex; flex-wrap: wrap; gap: 8px; }
  form[hidden] { display: none; }
  form :is(input, select) { flex: 1; min-width: 0; margin: 0; }
  form :is(h2, [type='url'], textarea) { flex: 0 0 100%; margin-bottom: 0; }
  form button { width: auto; margin: 0; padding: 12px 18px; }
  #sent { margin: 16px 0 0; }
</style>
<h1>${texts.todos}</h1>
<p id="state" role="status">${texts.loading}</p>
<ul></ul>
<form id="todo" hidden>
  <input name="text" aria-label="${texts.newTodo}" placeholder="${texts.newTodo}" autocomplete="off" required>
  <button>${texts.add}</button>
</form>`

const SCRIPT = `
const list = document.querySelector('ul')
const form = document.getElementById('todo')
const state = document.getElementById('state')

// Changes that were made here are shown at once, even before the computer has fetched them.
function rowsOf({ todos = [], actions = [], applied = [], changes }) {
  const rows = new Map()
  for (const { id, text, done_at, origin } of todos) {
    rows.set(id, { text, from: origin, isDone: Boolean(done_at), change: { type: 'todo.done', todo_id: id } })
  }
  for (const { meeting_id, meeting_title, key, text, done, todo_id } of actions) {
    const change = { type: 'action.check', meeting_id, key }
    if (!todo_id) rows.set(meeting_id + key, { text, from: meeting_title, isDone: done, change })
  }
  for (const { id, type, todo_id, meeting_id, key, text, done } of changes) {
    if (applied.includes(id)) continue
    const row = rows.get(todo_id ?? meeting_id + key)
    if (row) row.isDone = done
    else if (type === 'todo.add') rows.set(todo_id, { text, isDone: false, change: { type: 'todo.done', todo_id } })
  }
  return [...rows]
}

function item([id, { text, from, isDone, change }]) {
  const box = Object.assign(document.createElement('input'), { id, type: 'checkbox', checked: isDone })
  box.onchange = () => leave({ ...change, done: box.checked })
  const words = document.createElement('span')
  words.append(text)
  if (from) words.append(Object.assign(document.createElement('small'), { textContent: from }))
  const label = document.createElement('label')
  label.append(box, words)
  const item = document.createElement('li')
  item.append(label)
  return item
}

async function leave(change) {
  await ask(user, 'POST', '/phone/changes', change)
  await show()
}

let shown
async function show() {
  const found = await ask(user, 'GET', '/phone/todos')
  const rows = rowsOf(found)
  showSent(found.sending)
  state.textContent = found.waiting
    ? '${texts.waiting}'
    : !found.todos ? '${texts.notYet}'
    : rows.length ? '${texts.upToDate}' : '${texts.nothing}'
  if (shown === JSON.stringify(rows)) return
  shown = JSON.stringify(rows)
  const focused = document.activeElement.id
  list.replaceChildren(...rows.map(item))
  if (focused) document.getElementById(focused)?.focus()
}

form.onsubmit = (event) => {
  event.preventDefault()
  const text = new FormData(form).get('text').trim()
  form.reset()
  if (text) leave({ type: 'todo.add', todo_id: crypto.randomUUID(), text })
}
form.hidden = !user
if (user) { await show(); setInterval(() => show().catch(() => { state.textContent = '${texts.offline}' }), 3000) }
else state.textContent = '${SIGN_IN_FIRST}'`

export function phoneRoutes({ state, save }: HostedMemory): Routes {
  // Gives the content of one encrypted file in the mailbox, or null if there is no such entry. The
  // key depends on the name of the entry, so `name` and `fileName` have to be the same as when it
  // was encrypted.
  function read(account: Account, name: string, fileName: string): Record<string, unknown> | null {
    const sealed = state.mailbox[account.userId]?.[name]
    const key = itemKey(syncKeyOf(account), 'state', name)
    const file = sealed && decryptFile(Buffer.from(sealed.base64, 'base64'), fileName, key)
    return file ? JSON.parse(file.toString('utf8')) : null
  }
  // Before the first change there is no entry, which counts as an empty list.
  const changesOf = (account: Account) =>
    (read(account, 'todos-ops', 'ops.json')?.ops ?? []) as Record<string, unknown>[]

  return {
    ...sendingRoutes({ state, save }),
    'GET /phone': () =>
      html(
        page(say({ en: 'Phone', zh: '手机' }), BODY + sendingBody(), {
          script: withUser(state) + SENDING_SCRIPT + SCRIPT,
        }),
      ),
    'GET /phone/todos': signedIn((account) => {
      const changes = changesOf(account)
      // Items are counted in the state, not in the mailbox. When the number falls to 0, the page
      // says that the computer has them.
      const sending = state.phoneItems[account.userId]?.length ?? 0
      return json({ ...read(account, 'todos', 'todos.json'), changes, waiting: changes.length, sending })
    }),
    'POST /phone/changes': signedIn((account, { fields }) => {
      // The changes are one encrypted file, so a new one can't just be appended: the file is read,
      // extended and encrypted again as a whole. The page compares the new id with the list
      // `applied` to see when the change no longer has to be laid over the to-dos.
      const ops = [...changesOf(account), { id: randomUUID(), at: Date.now(), ...fields }]
      const key = syncKeyOf(account)
      const file = Buffer.from(JSON.stringify({ ops }))
      // Both names must match those in changesOf, or the next read would use another key.
      const sealed = encryptFile(file, 'ops.json', itemKey(key, 'state', 'todos-ops'))
      const box = { kid: keyId(key), base64: sealed.toString('base64') }
      state.mailbox[account.userId] = { ...state.mailbox[account.userId], 'todos-ops': box }
      save()
      return json({ ok: true })
    }),
  }
}
