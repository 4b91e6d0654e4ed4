// The HTML pages that the desk's server sends, each with its content security policy.

import { secretText } from '../cryptography.ts'
import { type DeskState, KEPT_KEY } from '../wire.ts'

interface Page {
  markup: string
  policy: string
}

const INTERFACE_POLICY =
  "default-src 'self'; img-src 'self' data: blob: https:; style-src 'self' 'unsafe-inline'; font-src 'self' https: data:; script-src 'self'"
const CATCHER_POLICY = "default-src 'none'; style-src 'unsafe-inline'; script-src 'unsafe-inline'"

export function interfacePage(markup: string, bridge: string): Page {
  const nonce = secretText()
  return framePage(markup, inlineScript(bridge, nonce), `${INTERFACE_POLICY} 'nonce-${nonce}'`)
}

export function catcherPage(markup: string, bridge: string): Page {
  return framePage(markup, inlineScript(bridge), CATCHER_POLICY)
}

// Adds the bridge to a window's page, in a script that runs before its own. A transparent page needs the same colour scheme as
// the page around it, or else the browser makes it opaque.
function framePage(markup: string, bridge: string, policy: string): Page {
  const head = `<head><meta name="color-scheme" content="light dark">${bridge}`
  return { markup: markup.replace('<head>', () => head), policy: `${policy}; frame-ancestors 'self'` }
}

/** The desk's own page. It already contains its script and the first state, so that the windows load at once. */
export function deskPage(origin: string, state: DeskState, script: string): Page {
  const nonce = secretText()
  const policy = [
    "default-src 'none'",
    `script-src 'nonce-${nonce}'`,
    "style-src 'unsafe-inline'",
    "img-src 'self' data:",
    `connect-src 'self' ${origin.replace('http', 'ws')}`,
    // The page of a window can never be replaced by another site.
    "frame-src 'self'",
    "frame-ancestors 'none'",
    "base-uri 'none'",
    "form-action 'none'",
  ]
  const markup = `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width, initial-scale=1">
    <meta name="color-scheme" content="light dark">
    <title>Ombrel</title>
    <script id="state" type="application/json">${JSON.stringify(state).replaceAll('<', '\\u003c')}</script>
  </head>
  <body>${inlineScript(script, nonce)}</body>
</html>`
  return { markup, policy: policy.join('; ') }
}

/** Puts a script into the page itself, so that the browser needn't load it separately. */
function inlineScript(script: string, nonce = ''): string {
  return `<script nonce="${nonce}">${script.replaceAll('</script', '<\\/script')}</script>`
}

/** The page for requests without the key. If the browser has stored the key earlier, the page uses it to open the desk. */
export const MISSING_KEY_PAGE = `<!doctype html>
<meta charset="utf-8">
<meta name="color-scheme" content="light dark">
<title>Ombrel</title>
<body style="font: 15px/1.5 system-ui; display: grid; place-content: center; height: 90vh; text-align: center">
<p>This page belongs to whoever started Ombrel.<br>Open it with the link that the terminal shows.</p>
<script>
  const key = localStorage.getItem('${KEPT_KEY}')
  if (key && key !== new URLSearchParams(location.search).get('key')) {
    document.body.hidden = true
    location.replace('/?key=' + encodeURIComponent(key))
  }
</script>`
