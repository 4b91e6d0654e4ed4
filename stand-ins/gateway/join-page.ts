// The page to which the link of a team's invitation leads. Developers can join there as another person.

import { escapeHtml } from '../../src/shared/escape-html.ts'
import { ASK_AS, page } from './pages.ts'

const SCRIPT = `${ASK_AS}
const form = document.querySelector('form')
const state = document.getElementById('state')
form.onsubmit = async (event) => {
  event.preventDefault()
  const { email } = Object.fromEntries(new FormData(form))
  const token = new URLSearchParams(location.search).get('token')
  const { team, error, detail } = await ask({ name: email.split('@')[0], email }, 'POST', '/v1/org/join', { token })
  state.textContent = team ? email + ' is in the team now.' : 'That was refused: ' + (detail || error)
  form.hidden = Boolean(team)
}`

/** `invited` is the address to which the invitation was sent. The link of the team itself was sent to nobody. */
export function joinPage(team: string | undefined, invited = 'priya.nair@northpine.example'): string {
  if (!team) {
    return page(
      'Join a team',
      '<h1>This link leads to no team</h1><p>Ask whoever sent it for another one.</p>',
    )
  }
  const body = `<h1>Join ${escapeHtml(team)}</h1>
    <p>To join as yourself, copy the address of this page, and paste it in Ombrel’s Settings, under Team.</p>
    <p id="state" role="status"></p>
    <form>
      <label>Or join as somebody else <input name="email" type="email" value="${escapeHtml(invited)}" required></label>
      <button>Join</button>
    </form>`
  return page(`Join ${team}`, body, { script: SCRIPT })
}
