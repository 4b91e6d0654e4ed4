// The page in the user's browser in which Google's file picker opens.

import { escapeHtml } from '../../../shared/escape-html.ts'
import type { InterfaceLanguage, Texts } from '../../../shared/interface-language.ts'
import { googleAddress } from '../google-links.ts'

/**
 * Title, lead and opening go into the HTML through escapeHtml; the other texts are read by the
 * page's own script. The type allows any key, so the compiler won't notice one that is missing or
 * misspelt in a language.
 */
const TEXTS: Texts<Record<string, string>> = {
  en: {
    title: 'Let Ombrel open this file',
    lead: "Ombrel doesn't have access to the Google file you asked it to read yet. Click Select in the window below to share just this one file with Ombrel.",
    opening: 'Opening Google Drive…',
    picked: 'Done — Ombrel can open the file now.',
    cancelled: "Cancelled — Ombrel won't open the file.",
    failed: "Google Drive didn't open. Go back to Ombrel and try again.",
    close: 'You can close this tab and go back to Ombrel.',
  },
  zh: {
    title: '允许 Ombrel 打开这个文件',
    lead: '你让 Ombrel 读的这个 Google 文件，它还没有权限打开。在下面的窗口里点「选择」，就只把这一个文件交给 Ombrel。',
    opening: '正在打开 Google 云端硬盘…',
    picked: '好了，Ombrel 现在可以打开这个文件了。',
    cancelled: '已取消，Ombrel 不会打开这个文件。',
    failed: 'Google 云端硬盘没有打开。回到 Ombrel 再试一次。',
    close: '可以关掉这个标签页，回到 Ombrel。',
  },
}

export interface PickerPage {
  language: InterfaceLanguage
  /** Identifies Ombrel to Google. This key isn't a secret. */
  key: string
  /** The number of the Google project that Ombrel's client belongs to. */
  app: string
  /**
   * Joined with commas for setFileIds, so ['a', 'b'] reaches the picker as 'a,b'.
   */
  ids: string[]
  /** The address of the account in which the files are. */
  email?: string
  /** The path of the page. Below it, the page gets the token and sends its answer. */
  path: string
}

/**
 * Builds the whole page as one string. The caller does this before it listens on a port, so the
 * page knows only paths, which the browser resolves against the address it was opened at. Without
 * an email the script leaves out setAuthUser.
 */
export function pickerPage({ language, key, app, ids, email = '', path }: PickerPage): string {
  const texts = TEXTS[language]
  // Serves both as the language of the HTML and as the locale of the picker.
  const locale = language === 'zh' ? 'zh-CN' : 'en'
  // The script reads these by name, so a renamed field must change there too. For the path
  // /pick/ab the page posts to /pick/ab/token and /pick/ab/done, which must match the cases in
  // servePicker.
  const settings = {
    key,
    app,
    ids: ids.join(','),
    locale,
    email,
    token: `${path}/token`,
    done: `${path}/done`,
  }
  // The order of the scripts matters: Google's has neither async nor defer, so it has run or
  // failed before the inline one looks for window.gapi. The constants settings and texts must
  // stand before the code that uses them. The referrer policy tells other sites the origin but not
  // the random path.
  return `<!doctype html>
<html lang="${locale}">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width">
<meta name="referrer" content="origin">
<title>${escapeHtml(texts.title!)}</title>
<style>
  :root { color-scheme: light dark }
  body {
    margin: 0; min-height: 100vh; padding: 3rem 2rem; box-sizing: border-box;
    font: 16px/1.5 system-ui, "PingFang SC", sans-serif; overflow-wrap: anywhere;
    background: light-dark(#edeae3, #181613); color: light-dark(#211e1a, #f2efe9);
  }
  main { max-width: 34rem; margin: auto }
  svg { fill: light-dark(#b04628, #e58560) }
  svg rect:last-child { fill: currentColor }
  header { display: flex; align-items: center; gap: .5rem; font-weight: 600 }
  h1 { margin: 2rem 0 .5rem; font-size: 1.5rem; font-weight: 600 }
  p { margin: 0; color: light-dark(#6b665e, #a39d93) }
  #status { margin-top: 1.5rem; padding: 1rem; border-radius: .75rem; background: light-dark(#fbfaf7, #24211d) }
  #status:empty { display: none }
  #status p:first-child { color: inherit }
</style>
</head>
<body>
<main>
<header>
<svg viewBox="0 0 24 24" width="24" height="24" aria-hidden="true"><rect x="2.25" y="8.5" width="3" height="7" rx="1.5"/><rect x="7" y="5.5" width="3" height="13" rx="1.5"/><rect x="11.75" y="7.5" width="3" height="9" rx="1.5"/><rect x="16.5" y="2" width="4" height="20" rx="2"/></svg>
Ombrel
</header>
<h1>${escapeHtml(texts.title!)}</h1>
<p>${escapeHtml(texts.lead!)}</p>
<div id="status" role="status"><p>${escapeHtml(texts.opening!)}</p></div>
</main>
<script src="${escapeHtml(googleAddress('apis.google.com', '/js/api.js'))}"></script>
<script>
const settings = ${inScript(settings)}
const texts = ${inScript(texts)}
${SCRIPT}</script>
</body>
</html>
`
}

/** No text can end the script in which it stands. */
function inScript(value: object): string {
  return JSON.stringify(value).replaceAll('<', '\\u003c')
}

/**
 * Runs in the browser: it fetches the token, builds the picker and reports one result. Only the
 * first answer counts, so the pagehide after a choice doesn't turn it into a cancellation. A
 * beacon is used because it is still sent while the page closes. An empty reply to the token
 * request makes json() throw, which ends in fail. Calling show() without lines empties the status
 * box, and the style sheet then hides it. Since this is a template literal, a backslash or a
 * dollar sign with a brace would be interpreted here, not in the browser.
 */
const SCRIPT = `
let hasAnswered = false

function show(...lines) {
  document.getElementById('status').replaceChildren(
    ...lines.map((line) => Object.assign(document.createElement('p'), { textContent: line })),
  )
}

function answer(result) {
  if (hasAnswered) return
  hasAnswered = true
  show(result.picked ? texts.picked : result.cancelled ? texts.cancelled : texts.failed, texts.close)
  navigator.sendBeacon(settings.done, JSON.stringify(result))
}

const fail = (error) => answer({ error: String(error?.message ?? error) })
// Ombrel needn't wait for somebody who has closed the page.
addEventListener('pagehide', () => answer({ cancelled: true }))

async function open() {
  const { token } = await (await fetch(settings.token, { method: 'POST' })).json()
  const { DocsView, ViewId, DocsViewMode, PickerBuilder, Feature, Action } = google.picker
  const view = new DocsView(ViewId.DOCS).setFileIds(settings.ids).setMode(DocsViewMode.LIST)
  const builder = new PickerBuilder()
    .addView(view)
    .enableFeature(Feature.MULTISELECT_ENABLED)
    .setOAuthToken(token)
    .setDeveloperKey(settings.key)
    .setAppId(settings.app)
    .setLocale(settings.locale)
    .setCallback(({ action, docs }) => {
      if (action === Action.PICKED) answer({ picked: docs.map(({ id }) => id) })
      if (action === Action.CANCEL) answer({ cancelled: true })
    })
  if (settings.email) builder.setAuthUser?.(settings.email)
  const picker = builder.build()
  show()
  picker.setVisible(true)
}

if (window.gapi) gapi.load('picker', { callback: () => open().catch(fail), onerror: () => fail('the picker did not load') })
else fail('picker script did not load')
`
