import { MACHINE_LANGUAGE } from '../machine-language.ts'
import { html, type Routes } from '../serving.ts'
import { notRealList, page, withUser } from './pages.ts'
import type { HostedMemory } from './state.ts'

const TEXTS = {
  en: {
    title: 'Sign in',
    hint: 'This page stands in for Google, GitHub and email. Any name and address will do: no account is made anywhere else.',
    name: 'Name',
    email: 'E-mail',
    done: 'You’re signed in',
    next: 'Go back to Ombrel. You can close this tab, or see <a href="/phone">what your phone shows</a>.',
    noAnswer: 'The sign-in service does not answer.',
    notAsked: 'This page was not opened by Ombrel. Start the sign-in there.',
    tooLate: 'Ombrel isn’t waiting any more. Start the sign-in there again.',
  },
  zh: {
    title: '登录',
    hint: '这个页面代替 Google、GitHub 和邮箱登录。名字和邮箱随便填，不会在别处注册账号。',
    name: '名字',
    email: '邮箱',
    done: '已登录',
    next: '回到 Ombrel 吧。这个标签页可以关掉，也可以看看<a href="/phone">手机上显示什么</a>。',
    noAnswer: '登录服务没有回应。',
    notAsked: '这个页面不是 Ombrel 打开的。请在 Ombrel 里开始登录。',
    tooLate: 'Ombrel 已经不再等待。请在那里重新开始登录。',
  },
}
const texts = TEXTS[MACHINE_LANGUAGE]

const FORM = `
<section id="ask">
  <h1>${texts.title}</h1>
  <p>${texts.hint}</p>
  <form>
    <label>${texts.name} <input name="name" autocomplete="name" required autofocus></label>
    <label>${texts.email} <input name="email" type="email" autocomplete="email" required></label>
    <button>${texts.title}</button>
    <p class="problem" role="alert"></p>
  </form>
</section>
<section id="done" hidden>
  <h1>${texts.done}</h1>
  <p>${texts.next}</p>
</section>`

// The application listens on a port of this machine, which is in the link to this page. The page sends the new session there.
const SCRIPT = `
const form = document.querySelector('form')
const button = form.querySelector('button')
const problem = form.querySelector('.problem')
const asked = new URLSearchParams(location.search)
for (const field of ['name', 'email']) form.elements[field].value = user?.[field] ?? ''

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
  const answer = await post('/auth/sign-in', { ...person, isForOmbrel: true })
  if (!answer) return '${texts.noAnswer}'
  const session = await answer.json()
  if (!answer.ok) return session.message
  const port = Number(asked.get('port'))
  if (!port) return '${texts.notAsked}'
  const taken = await post('http://127.0.0.1:' + port + '/', { state: asked.get('state'), ...session })
  if (!taken) return '${texts.tooLate}'
  if (!taken.ok) return await taken.text()
}

function post(address, body) {
  const headers = { 'Content-Type': 'application/json' }
  return fetch(address, { method: 'POST', headers, body: JSON.stringify(body) }).catch(() => null)
}`

export const signInRoutes = ({ state }: HostedMemory): Routes => ({
  'GET /auth/cli': () => html(page(texts.title, FORM + notRealList(), { script: withUser(state) + SCRIPT })),
})
