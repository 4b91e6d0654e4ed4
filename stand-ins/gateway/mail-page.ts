// A page with all e-mails that Ombrel has sent to anybody.

import { escapeHtml } from '../../src/shared/escape-html.ts'
import { html, type Routes } from '../serving.ts'
import { page, renderMarkdown } from './pages.ts'
import type { HostedMemory } from './state.ts'

const STYLE = `<style>
  ul { list-style: none; margin: 0; padding: 0; }
  li + li { border-top: 1px solid var(--line); }
  li a { display: block; padding: 12px 0; text-decoration: none; overflow-wrap: anywhere; }
  small { display: block; color: var(--muted); font-size: 13px; }
</style>`

// The page updates itself, so that new e-mails appear.
const SCRIPT = `
setInterval(async () => {
  const answer = await fetch(location.href).catch(() => null)
  if (!answer?.ok) return
  const now = new DOMParser().parseFromString(await answer.text(), 'text/html').getElementById('mails')
  const shown = document.getElementById('mails')
  if (now.innerHTML !== shown.innerHTML) shown.replaceWith(now)
}, 2000)`

const NOTHING = `<p>Nothing here yet. When you share a page or send a meeting’s notes, the e-mails that people get arrive
  here: none leaves your machine.</p>`

export function mailRoutes({ state }: HostedMemory): Routes {
  return {
    'GET /mail': () => {
      const rows = state.mails.map(
        ({ id, to, subject }) =>
          `<li><a href="/mail/${id}">${escapeHtml(subject)}<small>To ${escapeHtml(to)}</small></a></li>`,
      )
      const mails = rows.length > 0 ? `<ul>${rows.join('')}</ul>` : NOTHING
      return html(page('Mail', `${STYLE}<h1>Mail</h1><div id="mails">${mails}</div>`, { script: SCRIPT }))
    },
    'GET /mail/([^/]+)': (_request, id) => {
      const mail = state.mails.find((one) => one.id === id)
      if (!mail) return html(page('Mail', '<h1>This e-mail isn’t here any more</h1>'), 404)
      const head = `<p><a href="/mail">All mail</a></p><p>To ${escapeHtml(mail.to)}</p>`
      const subject = `<h1>${escapeHtml(mail.subject)}</h1>`
      return html(page(mail.subject, head + subject + renderMarkdown(mail.markdown), { width: 620 }))
    },
  }
}
