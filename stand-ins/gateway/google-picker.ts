// Google's file picker. Its script is loaded by a page of Ombrel, and lets the user hand files over to Ombrel.

import { getFile, handOver, listFiles } from '../google/drive.ts'
import { ownerOf } from '../google/tokens.ts'
import { say } from '../machine-language.ts'
import { json, type Reply, type Request, type Routes } from '../serving.ts'

/**
 * Runs in the browser and defines the parts of `gapi` and `google` that Ombrel's page uses. The
 * setters return `this` because the page chains them. `here` is read at once, since
 * `document.currentScript` is only set while the script first runs. On “Select”, an image request
 * carries the token and the ids to the `picked` route next to this script. That route sends no
 * image, so `onerror` fires, and `onload` is set to the same function: either way the callback
 * runs only after the request has ended.
 */
const SCRIPT = `
const here = new URL(document.currentScript.src)
class View {
  setFileIds(ids) { this.ids = ids.split(','); return this }
  setMode() { return this }
}
class PickerBuilder {
  addView(view) { this.view = view; return this }
  enableFeature() { return this }
  setOAuthToken(token) { this.token = token; return this }
  setDeveloperKey(key) { this.key = key; return this }
  setAppId(app) { this.app = app; return this }
  setLocale() { return this }
  setAuthUser() { return this }
  setCallback(callback) { this.callback = callback; return this }
  build() {
    if (!this.token || !this.key || !this.app) throw new Error('The picker needs a token, a key and an app id.')
    return { setVisible: (isVisible) => isVisible && show(this) }
  }
}
async function show({ view, token, callback }) {
  const box = document.createElement('dialog')
  const buttons = view.ids.map((id) => {
    const label = document.createElement('label')
    const box = Object.assign(document.createElement('input'), { type: 'checkbox', value: id, checked: true })
    label.append(box, ' ' + (NAMES[id] ?? id))
    return label
  })
  const button = (text, does) => Object.assign(document.createElement('button'), { textContent: text, onclick: does })
  const end = (answer) => { box.remove(); callback(answer) }
  const select = () => {
    const ids = [...box.querySelectorAll('input:checked')].map((one) => one.value)
    const told = new Image()
    told.onload = told.onerror = () => end({ action: 'picked', docs: ids.map((id) => ({ id, name: NAMES[id] })) })
    told.src = new URL('picked?' + new URLSearchParams({ token, ids }), here)
  }
  box.append(...buttons, button('${say({ en: 'Select', zh: '选择' })}', select), button('${say({ en: 'Cancel', zh: '取消' })}', () => end({ action: 'cancel' })))
  document.body.append(box)
  box.showModal()
}
const google = (window.google ??= {})
window.gapi = {
  load(name, { callback }) {
    google[name] = {
      DocsView: View,
      PickerBuilder,
      ViewId: { DOCS: 'all' },
      DocsViewMode: { LIST: 'list', GRID: 'grid' },
      Feature: { MULTISELECT_ENABLED: 'multiselectEnabled' },
      Action: { PICKED: 'picked', CANCEL: 'cancel', LOADED: 'loaded' },
      Response: { ACTION: 'action', DOCUMENTS: 'docs' },
      Document: { ID: 'id', NAME: 'name' },
    }
    callback()
  },
}
`

/**
 * `NAMES` is built from the files listed at the time of the request. The braces around the script
 * keep its classes and constants out of the page's global scope, so only what is set on `window`
 * remains visible and a second load declares nothing twice.
 */
function script(): Reply {
  const names = Object.fromEntries(listFiles().files.map(({ id, name }) => [id, name]))
  const body = `{ const NAMES = ${JSON.stringify(names)};${SCRIPT}}`
  return { headers: { 'Content-Type': 'text/javascript; charset=utf-8' }, body }
}

/**
 * The token must have an owner, or else nothing is handed over. The ids arrive as one text with
 * commas, as in `a,b`, and those for which `getFile` finds no file are dropped. The browser
 * ignores the empty answer.
 */
function picked({ query }: Request): Reply {
  if (!ownerOf(query.get('token') ?? '')) return json({ error: 'invalid_token' }, 401)
  handOver((query.get('ids') ?? '').split(',').filter((id) => getFile(id)))
  return { status: 204 }
}

export const googlePickerRoutes: Routes = {
  'GET /google/apis.google.com/js/api.js': script,
  'GET /google/apis.google.com/js/picked': picked,
}
