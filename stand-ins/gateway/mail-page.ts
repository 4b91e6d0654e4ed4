// A page with all emails that Ombrel has sent to anybody.

import { escapeHtml } from '../../src/shared/escape-html.ts'
import { say } from '../machine-language.ts'
import { html, type Routes } from '../serving.ts'
import { page, renderMarkdown } from './pages.ts'
import type { HostedMemory } from './state.ts'

const STYLE = `<style>
  ul { list-style: none; margin: 0; padding: 0; }
  li + li { border-top: 1px solid var(--line); }
  li a { display: block; padding: 12px 0; text-decoration: none; overflow-wrap: anywhere; }
  small { display: block; color: var(--muted); font-size: 13px; }
</style>`

// The page updates itself, so that new emails appear.
const SCRIPT = `
setInterval(async () => {
  const answer = await fetch(location.href).catch(() => null)
  if (!answer?.ok) return
  const now = new DOMParser().parseFromString(await answer.text(), 'text/html').getElementById('mails')
  const shown = document.getElementById('mails')
  if (now.innerHTML !== shown.innerHTML) shown.replaceWith(now)
}, 2000)`

/**
 * Takes the place of the list inside the `mails` element, so the script can swap it for the list
 * when the first email arrives.
 */
const NOTHING = say({
  en: `<p>Nothing here yet. When you share a page or send a meeting’s notes, the e-mails that people get arrive
  here: none leaves your machine.</p>`,
  zh: '<p>这里还没有邮件。你分享页面或发送会议纪要时，对方收到的邮件会出现在这里，不会离开你的电脑。</p>',
})

const MAIL = say({ en: 'Mail', zh: '邮件' })
const ALL = say({ en: 'All mail', zh: '全部邮件' })
const GONE = say({ en: 'This e-mail isn’t here any more', zh: '这封邮件已经不在这里了' })
/**
 * Adds no escaping of its own: callers pass an address that is already escaped.
 */
const toWhom = (to: string) => say({ en: `To ${to}`, zh: `收件人：${to}` })

/**
 * The handlers read `state.mails` anew on each request. That is why the script of the list page,
 * which fetches the same page every two seconds, finds emails that were sent after it was opened.
 */
export function mailRoutes({ state }: HostedMemory): Routes {
  return {
    'GET /mail': () => {
      const rows = state.mails.map(
        ({ id, to, subject }) =>
          `<li><a href="/mail/${id}">${escapeHtml(subject)}<small>${toWhom(escapeHtml(to))}</small></a></li>`,
      )
      // The element with the id `mails` has to be there even without emails, because the script
      // looks it up in both the old and the new page and reads its content.
      const mails = rows.length > 0 ? `<ul>${rows.join('')}</ul>` : NOTHING
      return html(page(MAIL, `${STYLE}<h1>${MAIL}</h1><div id="mails">${mails}</div>`, { script: SCRIPT }))
    },
    'GET /mail/([^/]+)': (_request, id) => {
      const mail = state.mails.find((one) => one.id === id)
      if (!mail) return html(page(MAIL, `<h1>${GONE}</h1>`), 404)
      const head = `<p><a href="/mail">${ALL}</a></p><p>${toWhom(escapeHtml(mail.to))}</p>`
      const subject = `<h1>${escapeHtml(mail.subject)}</h1>`
      // The subject in `head + subject` is escaped already, while the Markdown of the email is
      // left to `renderMarkdown`.
      return html(page(mail.subject, head + subject + renderMarkdown(mail.markdown), { width: 620 }))
    },
  }
}
