// Google's pages and interfaces that Ombrel opens in a browser or asks itself. The path begins with the host that the real page
// has, as in /google/accounts.google.com/o/oauth2/auth.

import { escapeHtml } from '../../src/shared/escape-html.ts'
import { mailbox } from '../google/mailbox.ts'
import { OWN_PROJECT, turnOn } from '../google/project.ts'
import { issueAccessToken, issueCode, ownerOf } from '../google/tokens.ts'
import { MACHINE_LANGUAGE } from '../machine-language.ts'
import { html, json, type Reply, type Request, type Routes } from '../serving.ts'
import { page } from './pages.ts'

/**
 * The keys of the routes are patterns, and this is the beginning of several of them. It matches
 * both console.cloud.google.com and console.developers.google.com. The backslashes are doubled so
 * that one remains in the text and the dot matches only a dot.
 */
const CONSOLE = 'GET /google/console\\.(?:cloud|developers)\\.google\\.com'

const TEXTS = {
  en: {
    hint: 'This stands in the place of Google’s own page. Nothing is sent there.',
    signIn: 'Sign in with Google',
    wants: 'Ombrel wants to use:',
    unverified: 'Google itself would first warn that it hasn’t verified your app.',
    account: 'Google account',
    allow: 'Allow',
    cancel: 'Cancel',
    nothingToDo: 'This step isn’t needed here. Go back to Ombrel and click “Done”.',
    createClient: 'Create a client',
    oneClick: 'Here, one click does all steps.',
    download: 'Create and download JSON',
    enable: 'Enable',
    isOn: 'Turned on',
    usable: ' can be used now.',
    to: ' to ',
  },
  zh: {
    hint: '这个页面代替 Google 自己的页面，不会向那里发送任何内容。',
    signIn: '用 Google 账号登录',
    wants: 'Ombrel 想使用：',
    unverified: '真正的 Google 页面会先提示：你的应用未经验证。',
    account: 'Google 账号',
    allow: '允许',
    cancel: '取消',
    nothingToDo: '这一步在这里不用做。回到 Ombrel，点「我做完了」。',
    createClient: '创建客户端',
    oneClick: '在这里点一下，几步就都做完了。',
    download: '创建并下载 JSON',
    enable: '启用',
    isOn: '已启用',
    usable: ' 现在可以用了。',
    to: ' 发给 ',
  },
}
const texts = TEXTS[MACHINE_LANGUAGE]
const HINT = `<p>${texts.hint}</p>`

/**
 * Remembers the Google account in the browser, so that the next sign-in has it filled in.
 * `querySelector` takes the first form, which must therefore stay the one that allows.
 */
const CONSENT_SCRIPT = `
const form = document.querySelector('form')
form.elements.email.value = localStorage.getItem('google') ?? ''
form.addEventListener('submit', () => localStorage.setItem('google', form.elements.email.value))`

/** The tool that has begun the sign-in waits for the browser on this machine, and nowhere else. */
function returnAddress(query: URLSearchParams): URL | null {
  // `URL.parse` gives null for something that isn't a URL, where `new URL` would throw, so a
  // broken address ends in the error page.
  const address = URL.parse(query.get('redirect_uri') ?? '')
  return address?.protocol === 'http:' && address.hostname === 'localhost' ? address : null
}

function consentPage({ query }: Request): Reply {
  const address = returnAddress(query)
  if (!address) return html(page(texts.signIn, '<h1>Error 400: redirect_uri_mismatch</h1>'), 400)
  // Only the last part of a scope is shown: one that ends in /auth/gmail.readonly becomes
  // gmail.readonly, and openid, which has no slash, stays as it is.
  const scopes = (query.get('scope') ?? '').split(' ').map((scope) => scope.split('/').at(-1)!)
  const wanted = scopes.map((scope) => `<li>${escapeHtml(scope)}</li>`).join('')
  // Both forms carry the return address along, because the page that follows knows nothing of this
  // request.
  const given = `<input type="hidden" name="redirect_uri" value="${escapeHtml(address.href)}">`
  // Clients made by `newClient` have this ending in their id, and only they get the warning.
  const warning = query.get('client_id')?.includes(OWN_CLIENT) ? `<p>${texts.unverified}</p>` : ''
  // The forms have no method, so the browser sends their fields in the query, where `goBack` reads
  // them. Their relative actions lead to the `agree` and `refuse` routes beside this page.
  const form = `<h1>${texts.signIn}</h1>${HINT}${warning}<p>${texts.wants}</p><ul>${wanted}</ul>
    <form action="agree">${given}
    <label>${texts.account} <input name="email" type="email" autocomplete="email" required autofocus></label>
    <button>${texts.allow}</button></form>
    <form action="refuse">${given}<button class="quiet">${texts.cancel}</button></form>`
  return html(page(texts.signIn, form, { script: CONSENT_SCRIPT }))
}

/**
 * Ends the sign-in either way: `answer` holds a code after consent, or an error after refusal. The
 * return address is checked again, since it comes from the query of a new request.
 */
function goBack({ query }: Request, answer: Record<string, string>): Reply {
  const address = returnAddress(query)
  if (!address) return html(page(texts.signIn, '<h1>Error 400: redirect_uri_mismatch</h1>'), 400)
  // This replaces the whole query of the address, so localhost:8085/?a=1 becomes
  // localhost:8085/?code=… with nothing of the old query left.
  address.search = String(new URLSearchParams(answer))
  return { status: 302, headers: { Location: address.href } }
}

/**
 * The body is form-encoded, as OAuth asks for, and only its `refresh_token` is looked at. Its
 * owner gets a new access token; without an owner the answer is `invalid_grant`.
 */
function accessToken({ body }: Request): Reply {
  const email = ownerOf(new URLSearchParams(body.toString()).get('refresh_token') ?? '')
  if (!email) return json({ error: 'invalid_grant' }, 400)
  return json({ access_token: issueAccessToken(email), expires_in: 3599, token_type: 'Bearer' })
}

/**
 * The email also serves as `sub`, so the same address is the same person at each sign-in.
 */
function userInfo({ headers }: Request): Reply {
  const email = ownerOf((headers.authorization ?? '').replace('Bearer ', ''))
  return email ? json({ sub: email, email, email_verified: true }) : json({ error: 'invalid_token' }, 401)
}

/** How the id of a client ends that the user has created. */
const OWN_CLIENT = '-own.apps.googleusercontent.com'

/** The file with the client, which the browser saves into the folder for downloads. */
function newClient(): Reply {
  // The time makes the id differ between clients, and the ending lets `consentPage` recognise
  // them.
  const client_id = `${Date.now()}${OWN_CLIENT}`
  const client = { client_id, project_id: OWN_PROJECT, client_secret: 'own-client-secret' }
  const file = json({ installed: { ...client, redirect_uris: ['http://localhost'] } })
  const disposition = `attachment; filename="client_secret_${client_id}.json"`
  // The headers of the JSON reply are spread first, so that its content type survives beside the
  // one for the download.
  return { ...file, headers: { ...file.headers, 'Content-Disposition': disposition } }
}

/**
 * Both arguments go into the markup as they are, so a caller has to escape what comes from a
 * request, as `apiPage` does.
 */
const consolePage = (title: string, text: string) =>
  html(page(title, `<h1>${title}</h1>${HINT}<p>${text}</p>`))

/** The stand-in creates the project together with the client, and everybody may sign in there. */
const PAGES_WITHOUT_WORK = ['/projectcreate', '/auth/overview', '/auth/branding', '/auth/audience']

/**
 * Shows a button at first. Its form has no action, so it asks for the same address with
 * `enable=1`, and that second request turns the API on.
 */
function apiPage(api: string, isOn: boolean): Reply {
  const name = escapeHtml(api)
  if (isOn) turnOn(api)
  if (isOn) return consolePage(texts.isOn, name + texts.usable)
  const button = `<form><input type="hidden" name="enable" value="1"><button>${texts.enable}</button></form>`
  return html(page(api, `<h1>${name}</h1>${HINT}${button}`))
}

/**
 * Shows one fixed mailbox, with the entry added last on top. `toReversed` makes a copy, so the
 * mailbox keeps its own order.
 */
function mailPage(): Reply {
  const mails = mailbox('you@gmail.example').toReversed()
  const shown = mails.map(({ headers, text }) => {
    const [from, to, subject] = [headers.From, headers.To, headers.Subject].map((one) =>
      escapeHtml(one ?? ''),
    )
    return `<h2>${subject}</h2><p>${from}${texts.to}${to}</p><blockquote><p>${escapeHtml(text)}</p></blockquote>`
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
        texts.createClient,
        `<h1>${texts.createClient}</h1>${HINT}<p>${texts.oneClick}</p>
        <form action="download"><button>${texts.download}</button></form>`,
      ),
    ),
  [`${CONSOLE}/auth/clients/download`]: newClient,
  // The group captures the name of the API, such as gmail.googleapis.com, and hands it over as
  // `api`. A trailing /overview is accepted and left out of the name.
  [`${CONSOLE}/apis/(?:library|api)/([\\w.-]+)(?:/overview)?`]: ({ query }, api = '') =>
    apiPage(api, query.has('enable')),
  ...Object.fromEntries(
    PAGES_WITHOUT_WORK.map((path) => [CONSOLE + path, () => consolePage('Google Cloud', texts.nothingToDo)]),
  ),
}
