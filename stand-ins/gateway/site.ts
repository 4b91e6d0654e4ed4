// The pages of the product's web site that the application opens in a browser.

import { escapeHtml } from '../../src/shared/escape-html.ts'
import { html, json, type Routes } from '../serving.ts'
import { page } from './pages.ts'

const PAGES: Record<string, [title: string, text: string]> = {
  '/': ['Ombrel', '<p>A personal meeting and work assistant for the desktop.</p>'],
  '/help': [
    'Help',
    `<h2>Record a meeting</h2><p>Press Control+M, or choose Start in the menu bar. The live window shows the words as
    they are said, and the summary follows a moment after you end the meeting. When a call begins, Ombrel offers to take notes: <a href="/call">try it</a>.</p>
    <h2>Find something again</h2><p>Search in Meetings, or ask Ombrel on a meeting’s page.</p>
    <h2>Keep a promise</h2><p>Add action items of the summary to your to-dos, and tick them off there or on
    <a href="/phone">your phone</a>.</p>
    <h2>Share with others</h2><p>Share a page or a meeting, and look at <a href="/mail">the e-mails that people get</a>. What
    <a href="/colleague">a colleague shares</a> with you comes to Knowledge.</p>
    <h2>Let Ombrel use your tools</h2><p>Add a tool server in Settings, under “MCP servers”, and the
    assistant can work with it. There are <a href="/tool-servers">some to try</a>. To have your mail read and answered, write
    “Connect my Google account” in the chat.</p>
    <h2>Use Ombrel from other applications</h2><p>Choose “Tools &amp; agents” in the menu of your account, then “Agents”. Claude,
    Cursor and others can then read your meetings and notes.</p>
    <h2>Work as a team</h2><p>Create a team in Settings and invite people. Their invitations are in
    <a href="/mail">the mail</a> too.</p>`,
  ],
  '/download': ['Download', '<p>You run Ombrel from its source, so there is nothing to download here.</p>'],
  '/terms': ['Terms', '<p>This page stands in the place of the terms of the hosted service.</p>'],
  '/privacy': [
    'Privacy',
    '<p>This page stands in the place of the privacy notice. Here nothing leaves your machine.</p>',
  ],
  '/guides/network': [
    'Network guide',
    `<p>For the people who look after your network. Ombrel needs outgoing HTTPS and WebSocket connections on port 443
    to its own addresses; a proxy must let WebSockets pass and must not cut connections that stay open.</p>`,
  ],
}

const NAMES: Record<string, string> = {
  github: 'GitHub',
  notion: 'Notion',
  slack: 'Slack',
  twitter: 'Twitter',
}

const CONNECT_SCRIPT = `
const asked = new URLSearchParams(location.search)
for (const button of document.querySelectorAll('button')) {
  button.addEventListener('click', () => {
    const answer = new URLSearchParams({ state: asked.get('state') })
    if (button.name === 'allow') answer.set('code', crypto.randomUUID())
    else answer.set('error', 'access_denied')
    location.href = 'http://127.0.0.1:' + Number(asked.get('port')) + '/callback?' + answer
  })
}`

function connectPage(app: string, hasPort: boolean): string {
  if (!app) return page('Connect', '<h1>Connect a service</h1><p>Choose the service in Ombrel.</p>')
  const name = escapeHtml(NAMES[app] ?? app)
  if (!hasPort) {
    return page(
      `Connect ${name}`,
      `<h1>Connect ${name}</h1><p>Paste a key of ${name} into Ombrel instead.</p>`,
    )
  }
  const question = `<h1>Connect ${name} to Ombrel?</h1>
    <p>This stands in the place of ${name}’s own page. Nothing is sent there.</p>
    <button name="allow">Allow</button><button name="refuse" class="quiet">Cancel</button>`
  return page(`Connect ${name}`, question, { script: CONNECT_SCRIPT })
}

export const siteRoutes = (toolServersUrl?: string): Routes => ({
  'GET /tool-servers': () =>
    toolServersUrl
      ? { status: 302, headers: { Location: toolServersUrl } }
      : html(
          page('Tool servers', '<h1>Tool servers</h1><p>Start them with: node stand-ins/tool-servers.ts</p>'),
        ),
  ...Object.fromEntries(
    Object.entries(PAGES).map(([path, [title, text]]) => [
      `GET ${path}`,
      () => html(page(title, `<h1>${title}</h1>${text}`, { width: 620 })),
    ]),
  ),
  'GET /connect/?': ({ query }) => html(connectPage(query.get('app') ?? '', query.has('port'))),
  'GET /connect/providers.json': () =>
    json(Object.fromEntries(Object.keys(NAMES).map((provider) => [provider, true]))),
})
