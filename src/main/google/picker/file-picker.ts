// Lets the user hand over files to Ombrel in Google's file picker. It only runs in a browser, on a page that Ombrel
// serves for this one time.

import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { desktop } from '../../../platform/desktop.ts'
import { errMsg } from '../../../shared/text.ts'
import { filledTexts, isRecord, parsedJson, record, text, trimmed } from '../../../shared/untrusted.ts'
import { findHelperProgram } from '../../foundation/helper-program.ts'
import { listenOnLoopback, readBody, requestTarget } from '../../foundation/network/loopback.ts'
import { readJson } from '../../foundation/read-text.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { getMainWindow } from '../../windows/main-window.ts'
import { bundledProjectNumber, secretIsBundled } from '../client-file.ts'
import { forLog } from '../gws-failures.ts'
import { type PickerAccount, pickerAccount } from './picker-account.ts'
import { pickerPage } from './picker-page.ts'

type PickResult = { picked: string[] } | { cancelled: true } | { error: string }

/** Google accepts the key of the picker only from pages at these ports. */
const PORTS = [53917, 53918, 53919]
const TIMEOUT_MS = 5 * 60_000
const MOST_BYTES = 16_384

interface PickerKeys {
  key: string
  app: string
}

/** Returns null if the user signs in with a client of their own, which needs no picker, or if this build has no key. */
function pickerKeys(): PickerKeys | null {
  if (!secretIsBundled()) return null
  const stored = readJson(findHelperProgram('google/picker.json') ?? '')
  const key = trimmed(process.env.OMBREL_GOOGLE_PICKER_KEY) || trimmed(record(stored).apiKey)
  const app = bundledProjectNumber()
  return key && app ? { key, app } : null
}

export const canPickFiles = () => pickerKeys() !== null

/** Asks the user to hand over these files, and waits for their answer. Never fails. `signal` closes the picker. */
export async function pickGoogleFiles(ids: string[], signal: AbortSignal): Promise<PickResult> {
  const keys = pickerKeys()
  const account = keys && (await pickerAccount())
  const result = account
    ? await servePicker(ids, keys, account, signal).catch((error) => ({ error: errMsg(error) }))
    : { error: 'no access to the account' }
  if ('error' in result)
    console.warn(`[google] the file picker failed: ${forLog(result.error).slice(0, 200)}`)
  return result
}

async function servePicker(
  ids: string[],
  keys: PickerKeys,
  { token, email }: PickerAccount,
  signal: AbortSignal,
): Promise<PickResult> {
  const path = `/pick/${randomBytes(16).toString('hex')}`
  const page = pickerPage({ ...keys, ids, email, path, language: resolveUiLanguage() })
  const outcome = Promise.withResolvers<PickResult>()
  const cancel = () => outcome.resolve({ cancelled: true })
  let isTokenGiven = false

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const reply = (status: number, body?: string, type = 'text/html') =>
      response
        .writeHead(status, { 'Cache-Control': 'no-store', 'Content-Type': `${type}; charset=utf-8` })
        .end(body)
    if (request.headers.host !== `127.0.0.1:${listener.port}`) return void reply(403)
    switch (`${request.method} ${requestTarget(request)?.pathname}`) {
      case `GET ${path}`:
        return void reply(200, page)
      case `POST ${path}/token`:
        // The page itself never contains the token, so it can't be found in the browser's cache or in a saved copy.
        if (isTokenGiven) return void reply(410)
        isTokenGiven = true
        return void reply(200, JSON.stringify({ token }), 'application/json')
      case `POST ${path}/done`: {
        const result = readResult(await readBody(request, MOST_BYTES))
        response.on('close', () => outcome.resolve(result))
        const window = getMainWindow()
        if (window && !window.isDestroyed()) window.show()
        return void reply(204)
      }
      case 'GET /favicon.ico':
        return void reply(204)
      default:
        return void reply(404)
    }
  }

  const failed = (error: Error) => outcome.resolve({ error: error.message })
  const listener = await listenOnLoopback((request, response) => void answer(request, response), failed, {
    ports: PORTS,
  })
  const timer = setTimeout(cancel, TIMEOUT_MS)
  signal.addEventListener('abort', cancel)
  try {
    if (signal.aborted) return { cancelled: true }
    if (!PORTS.includes(listener.port)) return { error: 'no free port for the picker' }
    desktop.open
      .link(`http://127.0.0.1:${listener.port}${path}`)
      .catch(() => outcome.resolve({ error: 'the browser did not open' }))
    return await outcome.promise
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', cancel)
    listener.close()
  }
}

function readResult(body: string | null): PickResult {
  const result = parsedJson(body ?? '')
  if (!isRecord(result)) return { error: 'unreadable picker result' }
  const picked = filledTexts(result.picked)
  if (picked.length > 0) return { picked }
  return result.error === undefined ? { cancelled: true } : { error: text(result.error) }
}
