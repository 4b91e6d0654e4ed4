import { html, type Routes } from '../serving.ts'
import { page } from './pages.ts'

const FORM = `
<section id="ask">
  <h1>Sign in</h1>
  <p>Any name and address will do. They stay on this machine.</p>
  <form>
    <label>Name <input name="name" autocomplete="name" required autofocus></label>
    <label>E-mail <input name="email" type="email" autocomplete="email" required></label>
    <button>Sign in</button>
    <p class="problem" role="alert"></p>
  </form>
</section>
<section id="done" hidden>
  <h1>You’re signed in</h1>
  <p>Go back to Ombrel. You can close this tab, or see <a href="/phone">what your phone shows</a>.</p>
</section>`

// The application listens on a port of this machine, which is in the link to this page. The page sends the new session there.
const SCRIPT = `
const form = document.querySelector('form')
const button = form.querySelector('button')
const problem = form.querySelector('.problem')
const asked = new URLSearchParams(location.search)
const last = JSON.parse(localStorage.getItem('person') ?? '{}')
for (const field of ['name', 'email']) form.elements[field].value = last[field] ?? ''

form.addEventListener('submit', async (event) => {
  event.preventDefault()
  button.disabled = true
  problem.textContent = ''
  const person = Object.fromEntries(new FormData(form))
  problem.textContent = (await signIn(person)) ?? ''
  button.disabled = false
  if (problem.textContent) return
  document.getElementById('ask').hidden = true
  document.getElementById('done').hidden = false
})

async function signIn(person) {
  const answer = await post('/auth/sign-in', person)
  if (!answer) return 'The sign-in service does not answer.'
  const session = await answer.json()
  if (!answer.ok) return session.message
  localStorage.setItem('person', JSON.stringify(person))
  const port = Number(asked.get('port'))
  if (!port) return 'This page was not opened by Ombrel. Start the sign-in there.'
  const taken = await post('http://127.0.0.1:' + port + '/', { state: asked.get('state'), ...session })
  if (!taken) return 'Ombrel isn’t waiting any more. Start the sign-in there again.'
  if (!taken.ok) return await taken.text()
}

function post(address, body) {
  const headers = { 'Content-Type': 'application/json' }
  return fetch(address, { method: 'POST', headers, body: JSON.stringify(body) }).catch(() => null)
}`

export const signInPage: Routes = {
  'GET /auth/cli': () => html(page('Sign in', FORM, { script: SCRIPT })),
}
