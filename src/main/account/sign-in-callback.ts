// Receives the tokens of a new session from the sign-in page in the user's browser.

import type { IncomingMessage, ServerResponse } from 'node:http'
import { isRecord, onlyText, parsedJson } from '../../shared/untrusted.ts'
import { GATEWAY_URL } from '../foundation/network/addresses.ts'
import { listenOnLoopback, readBody, requestTarget } from '../foundation/network/loopback.ts'

export interface SessionTokens {
  token: string
  refreshToken?: string
}

interface SignInListener {
  port: number
  tokens: Promise<SessionTokens>
}

const LOGIN_TIMEOUT_MS = 15 * 60_000
/** The page may repeat its request or send it late, and still gets an answer for this long. */
const LINGER_MS = 15_000
const MAX_CALLBACK_BODY = 64 * 1024

const GATEWAY_ORIGIN = new URL(GATEWAY_URL).origin
const CORS_HEADERS = {
  'Access-Control-Allow-Origin': GATEWAY_ORIGIN,
  'Access-Control-Allow-Methods': 'POST, OPTIONS',
  'Access-Control-Allow-Headers': 'Content-Type',
  // Browsers ask for this before a public web page may call an address on the user's own machine.
  'Access-Control-Allow-Private-Network': 'true',
  'Access-Control-Max-Age': '300',
  Vary: 'Origin',
  'Cache-Control': 'no-store',
}

/**
 * Listens on this machine for the sign-in page, which posts the session's tokens together with the `state` of this
 * attempt. When `signal` aborts, the attempt is given up and `tokens` rejects with the signal's reason.
 */
export async function waitForCallback(state: string, signal: AbortSignal): Promise<SignInListener> {
  const attempt = Promise.withResolvers<SessionTokens>()
  // The attempt may fail before anybody waits for its tokens.
  attempt.promise.catch(() => {})
  let isSettled = false

  const listener = await listenOnLoopback(
    (request, response) => void answer(request, response),
    (error) => settle(() => attempt.reject(error)),
  )
  const timeout = setTimeout(
    () => settle(() => attempt.reject(new Error('login timed out waiting for the browser'))),
    LOGIN_TIMEOUT_MS,
  )

  function settle(outcome: () => void): void {
    if (isSettled) return
    isSettled = true
    clearTimeout(timeout)
    setTimeout(listener.close, LINGER_MS).unref()
    outcome()
  }

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const target = requestTarget(request)
    if (!target) return reply(response, 400, {})
    const { origin } = request.headers
    if (origin !== undefined && origin !== GATEWAY_ORIGIN) {
      return reply(response, 403, { 'Cache-Control': 'no-store' })
    }
    if (request.method === 'OPTIONS') return reply(response, 204, CORS_HEADERS)
    if (request.method !== 'POST') return reply(response, 404, { 'Cache-Control': 'no-store' })
    if (target.pathname !== '/') return reply(response, 404, CORS_HEADERS)

    const body = await readRecord(request)
    if (isSettled) return reply(response, 204, CORS_HEADERS)
    if (!body) return refuse(response, 400, 'Login failed.')
    if (body.state !== state) {
      console.warn('[account] loopback callback with a foreign state — refused, still waiting')
      return refuse(response, 403, 'This sign-in link belongs to an older attempt — start again from Ombrel.')
    }
    const token = onlyText(body.token)
    if (!token) {
      refuse(response, 400, 'Login failed.')
      return settle(() => attempt.reject(new Error('callback carried no token')))
    }
    reply(response, 200, { ...CORS_HEADERS, 'Content-Type': 'application/json' }, '{"ok":true}')
    settle(() => attempt.resolve({ token, refreshToken: onlyText(body.refresh_token) || undefined }))
  }

  const giveUp = () => {
    if (isSettled) return
    settle(() => attempt.reject(signal.reason))
    listener.close()
  }
  if (signal.aborted) giveUp()
  signal.addEventListener('abort', giveUp)
  return { port: listener.port, tokens: attempt.promise }
}

function reply(response: ServerResponse, status: number, headers: Record<string, string>, body?: string) {
  response.writeHead(status, headers).end(body)
}

function refuse(response: ServerResponse, status: number, text: string): void {
  reply(response, status, { ...CORS_HEADERS, 'Content-Type': 'text/plain' }, text)
}

/** Returns the object that was posted; null when it is too large, unreadable or something else. */
async function readRecord(request: IncomingMessage): Promise<Record<string, unknown> | null> {
  const body = parsedJson((await readBody(request, MAX_CALLBACK_BODY)) ?? '')
  return isRecord(body) ? body : null
}
