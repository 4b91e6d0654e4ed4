// A page on which developers can begin and end a pretended call. Ombrel notices calls by the programs that run during one. So
// during this call, a program runs here that has the name of the real one and does nothing.

import { type ChildProcess, spawn } from 'node:child_process'
import { say } from '../machine-language.ts'
import { html, json, type Routes } from '../serving.ts'
import { page } from './pages.ts'

const PROGRAMS: Record<string, string> = {
  Zoom: 'CptHost',
  'Microsoft Teams': 'MSTeams',
  FaceTime: 'FaceTime',
}

const BODY = `
<h1>${say({ en: 'A call', zh: '通话' })}</h1>
<p id="state" role="status"></p>
<section>${Object.keys(PROGRAMS)
  .map(
    (app) => `<button value="${app}">${say({ en: `Start a ${app} call`, zh: `开始 ${app} 通话` })}</button>`,
  )
  .join('')}</section>
<button class="quiet" value="">${say({ en: 'Hang up', zh: '挂断' })}</button>
<style>section button + button { margin-top: 8px; }</style>`

const IN_CALL = say({
  en: 'You’re in a APP call, as far as this machine can tell. Go back to Ombrel: within seconds it offers to take notes, unless it did so in the last half an hour.',
  zh: '在这台电脑看来，你正在 APP 通话中。回到 Ombrel：几秒内它就会问你要不要做笔记，除非半小时内已经问过。',
})
const NO_CALL = say({
  en: 'Nobody is called: this only lets Ombrel notice a call that begins. It offers to take notes for 15 seconds. If you don’t accept, it leaves you in peace with calls of that application for half an hour.',
  zh: '不会真的打给谁：只是让 Ombrel 察觉有通话开始。它会用 15 秒问你要不要做笔记；你没点「开始」的话，半小时内这个应用的通话都不会再打扰你。',
})

const SCRIPT = `
const state = document.getElementById('state')
const starts = document.querySelector('section')
const end = document.querySelector('.quiet')
async function show(change) {
  const answer = await fetch('/call/state', change).catch(() => null)
  if (!answer) return void (state.textContent = '${say({ en: 'No connection.', zh: '没有连接。' })}')
  const { app } = await answer.json()
  state.textContent = app
    ? '${IN_CALL}'.replace('APP', app)
    : '${NO_CALL}'
  starts.hidden = Boolean(app)
  end.hidden = !app
}
for (const button of document.querySelectorAll('button'))
  button.onclick = () => show({ method: 'POST', body: JSON.stringify({ app: button.value }) })
await show()`

let call: { app: string; program: ChildProcess } | null = null

function begin(app: string): void {
  // The program ends when its input is closed, and so also when this process ends.
  const work = `process.title = ${JSON.stringify(PROGRAMS[app])}; process.stdin.resume()`
  const program = spawn(process.execPath, ['-e', work], { stdio: ['pipe', 'ignore', 'ignore'] })
  program.unref()
  call = { app, program }
}

function hangUp(): void {
  call?.program.stdin?.end()
  call = null
}

const state = () => json({ app: call?.app ?? null })

export const callRoutes: Routes = {
  'GET /call': () => html(page(say({ en: 'Call', zh: '通话' }), BODY, { script: SCRIPT })),
  'GET /call/state': state,
  'POST /call/state': ({ fields }) => {
    const app = String(fields.app)
    hangUp()
    if (app in PROGRAMS) begin(app)
    return state()
  },
}
