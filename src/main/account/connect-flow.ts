// Connects outside services, such as GitHub, on a page in the user's browser.

import { randomBytes } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { record } from '../../shared/untrusted.ts'
import { createHook } from '../foundation/hook.ts'
import { SITE_URL } from '../foundation/network/addresses.ts'
import { openExternalSafe } from '../foundation/network/links.ts'
import { listenOnLoopback, requestTarget } from '../foundation/network/loopback.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { invalidateSkillCache } from '../service/skills.ts'
import { resultPage } from './connect-page.ts'
import { exchangeOAuthCode } from './vault.ts'

const CONNECT_BASE = `${SITE_URL}/connect/`
/** The address that the providers know for Ombrel. Every exchange of a code must name it. */
const REDIRECT_URI = CONNECT_BASE
/** The providers whose codes come back to this machine. All others are connected by the web page alone. */
const BROWSER_PROVIDERS = new Set(['github', 'notion', 'slack', 'twitter'])
const CONNECT_TIMEOUT_MS = 5 * 60_000
/** The listener stays open for this long, so that the result page still reaches the browser. */
const FAREWELL_MS = 250
const PROVIDERS_TIMEOUT_MS = 4000
const PROVIDERS_TTL_MS = 10 * 60_000

/** What the browser shows at the end. */
const PAGES = {
  en: {
    rejected: 'Request rejected',
    otherLink:
      "This link doesn't match the connection in progress — close this tab and finish from the one Ombrel opened.",
    notConnected: 'Not connected',
    refused: (reason: string | null) =>
      `The provider said: ${reason || 'no authorization code'}. You can retry from Ombrel → Tools & Agents.`,
    failed: 'Token exchange failed — retry from Ombrel → Tools & Agents.',
    connected: 'Connected!',
    goBack: 'You can close this tab — head back to Ombrel.',
  },
  zh: {
    rejected: '没有接受',
    otherLink: '这个链接不属于正在进行的连接——请关掉这个标签页，在 Ombrel 打开的那个里完成。',
    notConnected: '没有连接',
    refused: (reason: string | null) =>
      `对方的回复：${reason || '没有授权码'}。可以在 Ombrel 的「工具与 Agent」里重试。`,
    failed: '授权没有完成——请在 Ombrel 的「工具与 Agent」里重试。',
    connected: '已连接！',
    goBack: '可以关掉这个标签页，回到 Ombrel 了。',
  },
}

/** Emitted when a service was connected in the browser. */
export const connectionsChanged = createHook()

let endLatest = () => {}
let providers: { at: number; value: Record<string, boolean> | null } | null = null

/** Returns which services the web page can connect at present; null when it can't be asked. */
export async function fetchConnectProviders(): Promise<Record<string, boolean> | null> {
  if (!providers || Date.now() - providers.at >= PROVIDERS_TTL_MS) {
    const value = await readConnectProviders().catch(() => null)
    providers = { at: Date.now(), value }
  }
  return providers.value
}

async function readConnectProviders(): Promise<Record<string, boolean> | null> {
  const response = await fetch(`${CONNECT_BASE}providers.json`, {
    signal: AbortSignal.timeout(PROVIDERS_TIMEOUT_MS),
  })
  if (!response.ok) return null
  return Object.fromEntries(
    Object.entries(record(await response.json())).filter(
      (entry): entry is [string, boolean] => typeof entry[1] === 'boolean',
    ),
  )
}

/** Opens the page that connects an outside service. If its answer comes back to this machine, this waits until the attempt has ended. */
export async function openConnect(appId: string): Promise<void> {
  const provider = appId.trim().toLowerCase()
  if (!BROWSER_PROVIDERS.has(provider)) {
    openExternalSafe(provider ? `${CONNECT_BASE}?app=${encodeURIComponent(provider)}` : CONNECT_BASE)
    return
  }
  const state = randomBytes(16).toString('hex')
  const ended = Promise.withResolvers<void>()
  const end = () => {
    listener.close()
    ended.resolve()
  }
  const listener = await listenOnLoopback(
    (request, response) =>
      void handleCallback(request, response, provider, state, () => setTimeout(end, FAREWELL_MS)),
    (error) => console.warn('[connect] the listener failed:', error),
  )
  // Only the latest attempt counts.
  endLatest()
  endLatest = end
  setTimeout(end, CONNECT_TIMEOUT_MS).unref()
  openExternalSafe(`${CONNECT_BASE}?app=${provider}&state=${state}&port=${listener.port}`)
  return ended.promise
}

async function handleCallback(
  request: IncomingMessage,
  response: ServerResponse,
  provider: string,
  state: string,
  finish: () => void,
): Promise<void> {
  const texts = PAGES[resolveUiLanguage()]
  const target = requestTarget(request)
  if (target?.pathname !== '/callback') {
    response.writeHead(target ? 404 : 400).end()
    return
  }
  const answer = target.searchParams
  if (answer.get('state') !== state) {
    return showPage(response, 400, texts.rejected, texts.otherLink)
  }
  const code = answer.get('code')
  if (!code) {
    showPage(response, 400, texts.notConnected, texts.refused(answer.get('error')))
    return finish()
  }
  const codeVerifier = answer.get('code_verifier') ?? undefined
  const result = await exchangeOAuthCode(provider, code, REDIRECT_URI, codeVerifier)
  if (result.ok) {
    invalidateSkillCache()
    showPage(response, 200, texts.connected, texts.goBack)
    connectionsChanged.emit()
  } else {
    showPage(response, 502, texts.notConnected, result.error || texts.failed)
  }
  finish()
}

function showPage(response: ServerResponse, status: number, title: string, body: string): void {
  response
    .writeHead(status, { 'Content-Type': 'text/html; charset=utf-8' })
    .end(resultPage(title, body, status === 200))
}
