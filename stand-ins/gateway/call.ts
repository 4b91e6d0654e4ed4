import { type ChildProcess, spawn } from 'node:child_process'
import { html, json, type Routes } from '../serving.ts'
import { page } from './pages.ts'

// A call that a person begins and ends on a page. Whoever looks for calls finds them by the programs that run meanwhile,
// so for as long as this one lasts a program runs here that has the name of Zoom's own, and does nothing.

const IN_CALL = `process.title = 'CptHost'; process.stdin.resume()`

const BODY = `
<h1>A Zoom call</h1>
<p id="state" role="status"></p>
<button hidden></button>`

const SCRIPT = `
const button = document.querySelector('button')
const state = document.getElementById('state')
async function show(change) {
  const answer = await fetch('/call/state', change).catch(() => null)
  button.hidden = !answer
  if (!answer) return void (state.textContent = 'No connection.')
  const { isOn } = await answer.json()
  state.textContent = isOn
    ? 'You’re in a call, as far as this machine can tell. Ombrel notices it within seconds and offers to take notes.'
    : 'Nobody is called: this only lets Ombrel notice a call that begins. Leave its window open.'
  button.textContent = isOn ? 'Hang up' : 'Start the call'
  button.className = isOn ? 'quiet' : ''
  button.onclick = () => show({ method: isOn ? 'DELETE' : 'POST' })
}
await show()`

let call: ChildProcess | null = null

function begin(): void {
  if (call) return
  // It ends with its input, and so with this program too.
  const begun = spawn(process.execPath, ['-e', IN_CALL], { stdio: ['pipe', 'ignore', 'ignore'] })
  begun.on('exit', () => {
    if (call === begun) call = null
  })
  begun.unref()
  call = begun
}

function hangUp(): void {
  call?.stdin?.end()
  call = null
}

const state = () => json({ isOn: call !== null })

export const callRoutes: Routes = {
  'GET /call': () => html(page('Call', BODY, { script: SCRIPT })),
  'GET /call/state': state,
  'POST /call/state': () => {
    begin()
    return state()
  },
  'DELETE /call/state': () => {
    hangUp()
    return state()
  },
}
