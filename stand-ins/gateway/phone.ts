import { randomUUID } from 'node:crypto'
import { decryptFile, encryptFile, itemKey, keyId } from '../../src/main/account/sync-envelope.ts'
import { html, json, type Routes } from '../serving.ts'
import type { Account } from '../tokens.ts'
import { signedIn, syncKeyOf } from './account.ts'
import { page } from './pages.ts'
import type { HostedMemory } from './state.ts'

// The user's phone, as a page: it shows the to-dos that Ombrel has left in the mailbox and leaves its changes there.

const BODY = `
<h1>To-dos</h1>
<p id="state">Looking for your to-dos…</p>
<ul></ul>
<form>
  <label>New to-do <input name="text" autocomplete="off" required></label>
  <button>Add</button>
</form>`

const SCRIPT = `
const list = document.querySelector('ul')
const state = document.getElementById('state')
list.style.cssText = 'list-style:none;margin:0;padding:0'
const person = localStorage.getItem('person')
const signIn = person && await fetch('/auth/sign-in', { method: 'POST', body: person })
const { token } = signIn ? await signIn.json() : {}
const ask = (path, change) => fetch(path, {
  method: change ? 'POST' : 'GET',
  headers: { Authorization: 'Bearer ' + token },
  body: change && JSON.stringify(change),
}).then((answer) => answer.json())

function row({ text, isDone, from, change }) {
  const label = document.createElement('label')
  const box = document.createElement('input')
  box.type = 'checkbox'
  box.checked = isDone
  box.style.cssText = 'display:inline;width:auto;margin:0 8px 0 0'
  box.onchange = () => leave({ ...change, done: box.checked })
  label.append(box, text + (from ? ' · ' + from : ''))
  const item = document.createElement('li')
  item.append(label)
  return item
}

async function leave(change) {
  await ask('/phone/changes', change)
  await show()
}

async function show() {
  const { todos, actions, waiting } = await ask('/phone/todos')
  state.textContent = !todos
    ? 'Nothing here yet. Ombrel sends your to-dos half a minute after its start.'
    : waiting ? waiting + ' to be fetched by your computer.' : 'Up to date.'
  list.replaceChildren(
    ...(todos ?? []).map((todo) => row({
      text: todo.text, isDone: Boolean(todo.done_at), from: todo.origin,
      change: { type: 'todo.done', todo_id: todo.id },
    })),
    ...(actions ?? []).filter((action) => !action.todo_id).map((action) => row({
      text: action.text, isDone: action.done, from: action.meeting_title,
      change: { type: 'action.check', meeting_id: action.meeting_id, key: action.key },
    })),
  )
}

document.querySelector('form').onsubmit = (event) => {
  event.preventDefault()
  const text = new FormData(event.target).get('text')
  event.target.reset()
  leave({ type: 'todo.add', todo_id: crypto.randomUUID(), text })
}
if (token) { await show(); setInterval(show, 3000) }
else state.textContent = 'Sign in to Ombrel first, in this browser.'`

export function phoneRoutes({ state, save }: HostedMemory): Routes {
  function read(account: Account, name: string, fileName: string): Record<string, unknown> | null {
    const sealed = state.mailbox[account.userId]?.[name]
    const key = itemKey(syncKeyOf(account), 'state', name)
    const file = sealed && decryptFile(Buffer.from(sealed.base64, 'base64'), fileName, key)
    return file ? JSON.parse(file.toString('utf8')) : null
  }
  const changesOf = (account: Account) =>
    (read(account, 'todos-ops', 'ops.json')?.ops ?? []) as Record<string, unknown>[]

  return {
    'GET /phone': () => html(page('Phone', BODY, { script: SCRIPT })),
    'GET /phone/todos': signedIn((account) =>
      json({ ...read(account, 'todos', 'todos.json'), waiting: changesOf(account).length }),
    ),
    'POST /phone/changes': signedIn((account, { fields }) => {
      const ops = [...changesOf(account), { id: randomUUID(), at: Date.now(), ...fields }]
      const key = syncKeyOf(account)
      const file = Buffer.from(JSON.stringify({ ops }))
      const sealed = encryptFile(file, 'ops.json', itemKey(key, 'state', 'todos-ops'))
      const box = { kid: keyId(key), base64: sealed.toString('base64') }
      state.mailbox[account.userId] = { ...state.mailbox[account.userId], 'todos-ops': box }
      save()
      return json({ ok: true })
    }),
  }
}
