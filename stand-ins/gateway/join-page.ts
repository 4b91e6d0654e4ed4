// The page to which the link of a team's invitation leads. Developers can join there as another person.

import { escapeHtml } from '../../src/shared/escape-html.ts'
import { MACHINE_LANGUAGE, say } from '../machine-language.ts'
import { ASK_AS, page } from './pages.ts'

/**
 * `joined` and `refused` end up between single quotes in the script, so they must not contain a
 * straight apostrophe.
 */
const TEXTS = {
  en: {
    joined: ' is in the team now.',
    refused: 'That was refused: ',
    asYourself:
      'To join as yourself, copy the address of this page, and paste it in Ombrel’s Settings, under Team.',
    asOther: 'Or join as somebody else',
    join: 'Join',
  },
  zh: {
    joined: ' 现在在团队里了。',
    refused: '没有成功：',
    asYourself: '想自己加入，就复制这个页面的网址，粘贴到 Ombrel 的「设置 → 团队」里。',
    asOther: '或者以别人的身份加入',
    join: '加入',
  },
}
const texts = TEXTS[MACHINE_LANGUAGE]

/**
 * Joins as the person typed into the form, not as the user of Ombrel. The token comes from the
 * address of the page itself, so the link works without the server writing the token into the
 * page. A `team` in the answer means success and hides the form; otherwise `detail` is shown, or
 * `error` if there is none, and the form stays for another try.
 */
const SCRIPT = `${ASK_AS}
const form = document.querySelector('form')
const state = document.getElementById('state')
form.onsubmit = async (event) => {
  event.preventDefault()
  const { email } = Object.fromEntries(new FormData(form))
  const token = new URLSearchParams(location.search).get('token')
  const { team, error, detail } = await ask({ name: email.split('@')[0], email }, 'POST', '/v1/org/join', { token })
  state.textContent = team ? email + '${texts.joined}' : '${texts.refused}' + (detail || error)
  form.hidden = Boolean(team)
}`

/** `invited` is the address to which the invitation was sent. The link of the team itself was sent to nobody. */
export function joinPage(team: string | undefined, invited = 'priya.nair@northpine.example'): string {
  // Without a team the page has neither form nor script, so nobody can try to join with such a
  // link.
  if (!team) {
    const none = say({
      en: '<h1>This link leads to no team</h1><p>Ask whoever sent it for another one.</p>',
      zh: '<h1>这个链接没有对应的团队</h1><p>请向发给你的人再要一个。</p>',
    })
    return page(say({ en: 'Join a team', zh: '加入团队' }), none)
  }
  const title = say({ en: `Join ${team}`, zh: `加入 ${team}` })
  // The name of the team and the invited address can contain any characters, so they are escaped
  // before they enter the markup.
  const body = `<h1>${escapeHtml(title)}</h1>
    <p>${texts.asYourself}</p>
    <p id="state" role="status"></p>
    <form>
      <label>${texts.asOther} <input name="email" type="email" value="${escapeHtml(invited)}" required></label>
      <button>${texts.join}</button>
    </form>`
  return page(title, body, { script: SCRIPT })
}
