// A page on which developers can act as a colleague who shares pages with the user.

import { html, type Routes } from '../serving.ts'
import { ASK_AS, page } from './pages.ts'

const BODY = `
<style>
  ul { list-style: none; margin: 24px 0 0; padding: 0; }
  li { display: flex; align-items: center; gap: 12px; padding: 8px 0; border-top: 1px solid var(--line); }
  li span { flex: 1; min-width: 0; }
  li button.quiet { width: auto; margin: 0; padding: 6px 10px; }
</style>
<h1>Share a page</h1>
<p id="state" role="status"></p>
<form hidden>
  <label>From <input name="email" type="email" value="priya.nair@northpine.example" required></label>
  <label>Title <input name="title" value="How we plan a launch" required></label>
  <label>Text <textarea name="markdown" rows="7" required>We freeze the plan two weeks before the day.

## Before the launch

- Priya asks each team for its risks
- Tomas writes the note to our customers</textarea></label>
  <button>Share it</button>
</form>
<ul></ul>`

const SCRIPT = `${ASK_AS}
const form = document.querySelector('form')
const state = document.getElementById('state')
const person = JSON.parse(localStorage.getItem('person') ?? 'null')

const colleague = (email) => ({ name: email.split('@')[0], email })

async function show() {
  const { items } = await ask(person, 'GET', '/v1/shared')
  document.querySelector('ul').replaceChildren(...items.map(({ id, title, owner_email }) => {
    const stop = Object.assign(document.createElement('button'), { className: 'quiet', textContent: 'Stop sharing' })
    stop.setAttribute('aria-label', 'Stop sharing ' + title)
    stop.onclick = async () => {
      await ask(colleague(owner_email), 'DELETE', '/v1/share/' + id)
      state.textContent = 'Shared no more. Ombrel takes the page away when it looks the next time.'
      await show()
    }
    const item = document.createElement('li')
    item.append(Object.assign(document.createElement('span'), { textContent: title }), stop)
    return item
  }))
}

form.onsubmit = async (event) => {
  event.preventDefault()
  const { email, title, markdown } = Object.fromEntries(new FormData(form))
  const fields = { kind: 'page', source_key: 'page:' + title, title, markdown, assets: [], recipients: [person.email] }
  const { detail } = await ask(colleague(email), 'POST', '/v1/share', fields)
  state.textContent = detail ?? 'Shared. Ombrel fetches it when you open Knowledge, once a minute at most, and else within a quarter of an hour.'
  await show()
}
form.hidden = !person
state.textContent = person
  ? 'You are a colleague here, and share something with ' + person.email + '.'
  : 'Sign in to Ombrel first, in this browser.'
if (person) await show()`

export const colleagueRoutes: Routes = {
  'GET /colleague': () => html(page('A colleague', BODY, { script: SCRIPT })),
}
