/*
 * Builds the result page as one string with its styles inline, so the browser needs no second
 * request to a listener that closes shortly afterwards.
 */
import { escapeHtml } from '../../shared/escape-html.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'

/** Returns the page that the browser shows after an attempt to connect a service. */
export function resultPage(title: string, body: string, isConnected = false): string {
  const mark = isConnected ? '✓' : '✕'
  // `title` and `body` are escaped wherever they appear, since `body` can carry text from the
  // callback's query or from the vault. `mark` needs no escaping, being one of two fixed
  // characters.
  return `<!doctype html>
<html lang="${resolveUiLanguage()}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<title>${mark} ${escapeHtml(title)}</title>
<style>
  :root { color-scheme: light dark }
  body {
    margin: 0; min-height: 100vh; display: grid; place-content: center; text-align: center;
    padding: 2rem; box-sizing: border-box; overflow-wrap: anywhere;
    font: 16px/1.5 system-ui, "PingFang SC", sans-serif;
    background: light-dark(#edeae3, #181613); color: light-dark(#211e1a, #f2efe9);
  }
  .mark { font-size: 4rem; line-height: 1 }
  h2 { margin: 1rem 0 .25rem; font-size: 1.5rem; font-weight: 600 }
  p { margin: 0; max-width: 30rem; color: light-dark(#6b665e, #a39d93) }
</style>
</head>
<body>
<div class="mark" aria-hidden="true">${mark}</div>
<h2>${escapeHtml(title)}</h2>
<p>${escapeHtml(body)}</p>
</body>
</html>
`
}
