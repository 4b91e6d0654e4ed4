// Google's pages and interfaces that Ombrel opens in a browser or asks itself. The path begins with the host that the real page
// has, as in /google/accounts.google.com/o/oauth2/auth.

import { escapeHtml } from '../../src/shared/escape-html.ts'
import { mailbox } from '../google/mailbox.ts'
import { OWN_PROJECT, turnOn } from '../google/project.ts'
import { issueAccessToken, issueCode, ownerOf } from '../google/tokens.ts'
import { html, json, type Reply, type Request, type Routes } from '../serving.ts'
import { page } from './pages.ts'

const CONSOLE = 'GET /google/console\\.(?:cloud|developers)\\.google\\.com'
const HINT = '<p>This stands in the place of Google’s own page. Nothing is sent there.</p>'

const CONSENT_SCRIPT = `
const form = document.querySelector('form')
form.elements.email.value = localStorage.getItem('google') ?? ''
form.addEventListener('submit', () => localStorage.setItem('google', form.elements.email.value))`

/** The tool that has begun the sign-in waits for the browser on this machine, and nowhere else. */
function returnAddress(query: URLSearchParams): URL | null {
  const address = URL.parse(query.get('redirect_uri') ?? '')
  return address?.protocol === 'http:' && address.hostname === 'localhost' ? address : null
}

function consentPage({ query }: Request): Reply {
  const address = returnAddress(query)
  if (!address) return html(page('Sign in', '<h1>Error 400: redirect_uri_mismatch</h1>'), 400)
  const scopes = (query.get('scope') ?? '').split(' ').map((scope) => scope.split('/').at(-1)!)
  const wanted = scopes.map((scope) => `<li>${escapeHtml(scope)}</li>`).join('')
  const given = `<input type="hidden" name="redirect_uri" value="${escapeHtml(address.href)}">`
  const form = `<h1>Sign in with Google</h1>${HINT}<p>Ombrel wants to use:</p><ul>${wanted}</ul>
    <form action="agree">${given}
    <label>Google account <input name="email" type="email" autocomplete="email" required autofocus></label>
    <button>Allow</button></form>
    <form action="refuse">${given}<button class="quiet">Cancel</button></form>`
  return html(page('Sign in with Google', form, { script: CONSENT_SCRIPT }))
}

function goBack({ query }: Request, answer: Record<string, string>): Reply {
  const address = returnAddress(query)
  if (!address) return html(page('Sign in', '<h1>Error 400: redirect_uri_mismatch</h1>'), 400)
  address.search = String(new URLSearchParams(answer))
  return { status: 302, headers: { Location: address.href } }
}

function accessToken({ body }: Request): Reply {
  const email = ownerOf(new URLSearchParams(body.toString()).get('refresh_token') ?? '')
  if (!email) return json({ error: 'invalid_grant' }, 400)
  return json({ access_token: issueAccessToken(email), expires_in: 3599, token_type: 'Bearer' })
}

function userInfo({ headers }: Request): Reply {
  const email = ownerOf((headers.authorization ?? '').replace('Bearer ', ''))
  return email ? json({ sub: email, email, email_verified: true }) : json({ error: 'invalid_token' }, 401)
}

/** The file with the client, which the browser saves into the folder for downloads. */
function newClient(): Reply {
  const client_id = `${Date.now()}-own.apps.googleusercontent.com`
  const client = { client_id, project_id: OWN_PROJECT, client_secret: 'own-client-secret' }
  const file = json({ installed: { ...client, redirect_uris: ['http://localhost'] } })
  const disposition = `attachment; filename="client_secret_${client_id}.json"`
  return { ...file, headers: { ...file.headers, 'Content-Disposition': disposition } }
}

const consolePage = (title: string, text: string) =>
  html(page(title, `<h1>${title}</h1>${HINT}<p>${text}</p>`))

const CONSOLE_TEXTS: Record<string, string> = {
  '/projectcreate': 'Your project is created as soon as you create a client.',
  '/auth/overview': 'There is nothing to fill in here.',
  '/auth/branding': 'There is nothing to fill in here.',
  '/auth/audience': 'Everybody may sign in here, so there is nothing to publish.',
}

function apiPage(api: string, isOn: boolean): Reply {
  const name = escapeHtml(api)
  if (isOn) turnOn(api)
  if (isOn) return consolePage('Turned on', `${name} can be used now.`)
  const button = '<form><input type="hidden" name="enable" value="1"><button>Enable</button></form>'
  return html(page(api, `<h1>${name}</h1>${HINT}${button}`))
}

function mailPage(): Reply {
  const mails = mailbox('you@gmail.example').toReversed()
  const shown = mails.map(({ headers, text }) => {
    const [from, to, subject] = [headers.From, headers.To, headers.Subject].map((one) =>
      escapeHtml(one ?? ''),
    )
    return `<h2>${subject}</h2><p>${from} to ${to}</p><blockquote><p>${escapeHtml(text)}</p></blockquote>`
  })
  return html(page('Gmail', `<h1>Gmail</h1>${HINT}${shown.join('')}`, { width: 620 }))
}

export const googleRoutes: Routes = {
  'GET /google/accounts.google.com/o/oauth2/auth': consentPage,
  'GET /google/accounts.google.com/o/oauth2/agree': (request) =>
    goBack(request, { code: issueCode(request.query.get('email') ?? '') }),
  'GET /google/accounts.google.com/o/oauth2/refuse': (request) => goBack(request, { error: 'access_denied' }),
  'POST /google/oauth2.googleapis.com/token': accessToken,
  'GET /google/openidconnect.googleapis.com/v1/userinfo': userInfo,
  'GET /google/mail.google.com/?': mailPage,
  [`${CONSOLE}/auth/clients/create`]: () =>
    html(
      page(
        'Create a client',
        `<h1>Create a client</h1>${HINT}<form action="download"><button>Create and download JSON</button></form>`,
      ),
    ),
  [`${CONSOLE}/auth/clients/download`]: newClient,
  [`${CONSOLE}/apis/(?:library|api)/([\\w.-]+)(?:/overview)?`]: ({ query }, api = '') =>
    apiPage(api, query.has('enable')),
  ...Object.fromEntries(
    Object.entries(CONSOLE_TEXTS).map(([path, text]) => [
      CONSOLE + path,
      () => consolePage('Google Cloud', text),
    ]),
  ),
}
