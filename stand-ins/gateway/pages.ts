// The layout and style of all pages that the stand-in for the gateway shows in a browser.

import MarkdownIt from 'markdown-it'
import { escapeHtml } from '../../src/shared/escape-html.ts'
import { MACHINE_LANGUAGE, say } from '../machine-language.ts'
import { notReal } from '../not-real.ts'
import type { HostedMemory } from './state.ts'

const STYLE = `
  :root { color-scheme: light dark; --paper: #f7f4ee; --card: #fffdf9; --ink: #23201c; --muted: #7a736a;
    --line: #e5dfd4; --accent: #c2603f; }
  @media (prefers-color-scheme: dark) {
    :root { --paper: #1b1917; --card: #262320; --ink: #f0ebe3; --muted: #a39b90; --line: #3a3631; --accent: #df7d5b; }
  }
  * { box-sizing: border-box; }
  body { margin: 0; min-height: 100vh; display: grid; place-items: center; padding: 24px; background: var(--paper);
    color: var(--ink); font: 15px/1.55 -apple-system, 'Segoe UI', 'Liberation Sans', system-ui, sans-serif; }
  main { width: min(100%, var(--width, 400px)); background: var(--card); border: 1px solid var(--line);
    border-radius: 18px; padding: 32px; box-shadow: 0 12px 40px rgb(0 0 0 / 7%); }
  .mark { display: flex; align-items: center; gap: 9px; font-weight: 600; margin-bottom: 26px; }
  .mark::before { content: ''; width: 15px; height: 15px; border-radius: 50% 50% 50% 0; background: var(--accent); }
  h1 { margin: 0 0 8px; font-size: 23px; line-height: 1.25; letter-spacing: -0.01em; }
  h2 { margin: 26px 0 4px; font-size: 16px; }
  p { margin: 0 0 12px; color: var(--muted); overflow-wrap: anywhere; }
  a { color: var(--accent); }
  label { display: block; margin-top: 16px; font-size: 13px; font-weight: 600; }
  li, blockquote { color: var(--muted); overflow-wrap: anywhere; }
  .not-real { margin: 20px 0 0; padding: 16px 0 0 18px; border-top: 1px solid var(--line); font-size: 14px; }
  article :is(p, li) { color: var(--ink); }
  img { max-width: 100%; border-radius: 10px; }
  blockquote { margin: 0 0 12px; padding-left: 12px; border-left: 2px solid var(--line); }
  blockquote p { white-space: pre-line; }
  input, select, textarea { display: block; width: 100%; margin-top: 6px; padding: 11px 13px; border: 1px solid var(--line);
    border-radius: 10px; background: var(--paper); color: inherit; font: inherit; font-weight: 400; }
  button { width: 100%; margin-top: 22px; padding: 12px; border: 0; border-radius: 10px; background: var(--ink);
    color: var(--card); font: inherit; font-weight: 600; cursor: pointer; }
  button.quiet { margin-top: 8px; background: none; color: var(--muted); }
  button:disabled { opacity: 0.55; cursor: default; }
  :focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
  .problem { margin: 12px 0 0; color: var(--accent); font-size: 14px; }
  .problem:empty { margin: 0; }
  [hidden] { display: none; }
`

const ICON = encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 16"><path fill="#c2603f" d="M8 0a8 8 0 1 1 0 16H0V8a8 8 0 0 1 8-8"/></svg>',
)

export function page(title: string, body: string, { width = 400, script = '' } = {}): string {
  return `<!doctype html>
<html lang="${MACHINE_LANGUAGE}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${escapeHtml(title)} · Ombrel</title>
<link rel="icon" href="data:image/svg+xml,${ICON}">
<style>${STYLE}</style>
</head>
<body>
<main style="--width: ${width}px">
<div class="mark">Ombrel</div>
${body}
</main>
${script && `<script type="module">${script}</script>`}
</body>
</html>`
}

/** What looks real in Ombrel and isn't, for the pages that all new users see. */
export const notRealList = () =>
  `<ul class="not-real">${notReal()
    .map((text) => `<li>${text}</li>`)
    .join('')}</ul>`

/** A function for the scripts of pages on which developers act as another person. It sends a request to the gateway as `who`. */
export const ASK_AS = `
async function ask(who, method, path, fields) {
  // A new token is taken each time, since the page may be open longer than a token is valid.
  const signIn = await fetch('/auth/sign-in', { method: 'POST', body: JSON.stringify(who) })
  const { token } = await signIn.json()
  const headers = { Authorization: 'Bearer ' + token }
  const answer = await fetch(path, { method, headers, body: fields && JSON.stringify(fields) })
  return answer.json()
}`

/** The beginning of the scripts that need to know who has signed in to Ombrel; `user` is null if nobody has. */
export const withUser = ({ user }: HostedMemory['state']) =>
  `const user = ${JSON.stringify(user).replaceAll('<', '\\u003c')}\n`

/** Shown by the pages for developers that act for the user, while nobody has signed in. */
export const SIGN_IN_FIRST = say({ en: 'Sign in to Ombrel first.', zh: '请先登录 Ombrel。' })

const reader = new MarkdownIt({ linkify: true })

/** Turns Markdown into HTML. HTML in the Markdown is shown as text, since anybody may have written it. */
export function renderMarkdown(
  markdown: string,
  images: { name: string; mime?: string; data: string }[] = [],
): string {
  const text = `<article>${reader.render(markdown)}</article>`
  return images.reduce((html, { name, mime, data }) => {
    const source = escapeHtml(`data:${mime};base64,${data}`)
    return html.replaceAll(`src="assets/${escapeHtml(name)}"`, () => `src="${source}"`)
  }, text)
}
