// What the protocol's library asks of Ombrel when a server wants the user to sign in.

import { randomBytes } from 'node:crypto'
import type { OAuthClientProvider } from '@modelcontextprotocol/sdk/client/auth.js'
import { SITE_URL } from '../foundation/network/addresses.ts'
import { SignInEnded } from './connection-problem.ts'
import { hasTokens, recordChanger, recordOf } from './sign-in-records.ts'

export const CALLBACK_PORTS = [53931, 53932, 53933, 53934] as const
export const CALLBACK_PATH = '/callback'

export interface StoredProvider extends OAuthClientProvider {
  /** Whether the user has just been sent to the browser, and the code that they bring back wasn't used yet. */
  redirected: boolean
  /** Whether the browser was opened for this sign-in. That happens only once. */
  opened: boolean
  /** Whether the sign-in is over. From then on, the provider only refreshes its tokens. */
  ended: boolean
  /** Whether the user has given up the sign-in. What the server still sends for it is no longer stored. */
  isCancelled: boolean
  /** Why the tokens couldn't be refreshed, if that wasn't the fault of the tokens. */
  refreshFailure?: unknown
  state(): string
}

/** Without `openBrowser`, the user is never asked to sign in. */
export function storedProvider(
  id: string,
  url: string,
  callback: string,
  openBrowser?: (address: string) => void,
): StoredProvider {
  const state = randomBytes(16).toString('base64url')
  const changeRecord = recordChanger(id, url)
  const change: typeof changeRecord = (edit) => {
    if (!provider.isCancelled) changeRecord(edit)
  }
  const provider: StoredProvider = {
    redirected: false,
    opened: false,
    ended: false,
    isCancelled: false,
    redirectUrl: callback,
    clientMetadata: {
      client_name: 'Ombrel',
      client_uri: SITE_URL,
      redirect_uris: [callback],
      grant_types: ['authorization_code', 'refresh_token'],
      response_types: ['code'],
      token_endpoint_auth_method: 'none',
    },
    state: () => state,
    clientInformation() {
      const { client } = recordOf(id, url)
      const ports = client && 'redirect_uris' in client ? client.redirect_uris : undefined
      // The server would send the browser to the port of the earlier registration.
      return openBrowser && Array.isArray(ports) && !ports.includes(callback) ? undefined : client
    },
    saveClientInformation: (client) =>
      change((record) => {
        // Tokens belong to the registration for which they were issued.
        if (record.client?.client_id !== client.client_id) record.tokens = undefined
        record.client = client
      }),
    tokens: () => recordOf(id, url).tokens,
    saveTokens: (tokens) =>
      change((record) => {
        const refresh = tokens.refresh_token ?? record.tokens?.refresh_token
        record.tokens = { ...tokens, ...(refresh && { refresh_token: refresh }) }
        record.verifier = undefined
        record.lapsed = undefined
      }),
    redirectToAuthorization(address) {
      if (!openBrowser || provider.ended) throw provider.refreshFailure ?? new SignInEnded('needed')
      if (provider.opened) throw new SignInEnded('repeated')
      if (!/^https?:$/.test(address.protocol)) throw new Error('unexpected sign-in address')
      provider.opened = true
      provider.redirected = true
      openBrowser(address.href)
    },
    saveCodeVerifier: (verifier) =>
      change((record) => {
        record.verifier = verifier
      }),
    codeVerifier() {
      const { verifier } = recordOf(id, url)
      if (!verifier) throw new Error('no sign-in in progress')
      return verifier
    },
    invalidateCredentials: (scope) =>
      change((record) => {
        const isLapsed = record.lapsed || Boolean(record.tokens?.access_token) || undefined
        if (scope === 'verifier' || scope === 'all') record.verifier = undefined
        if (scope === 'discovery' || scope === 'all') record.discovery = undefined
        if (scope === 'client' || scope === 'all') record.client = undefined
        if (scope === 'verifier' || scope === 'discovery') return
        record.tokens = undefined
        record.lapsed = isLapsed
      }),
    saveDiscoveryState: (discovery) =>
      change((record) => {
        record.discovery = discovery
      }),
    discoveryState: () => recordOf(id, url).discovery,
  }
  return provider
}

/** Returns a provider for connections outside of a sign-in, if the user has signed in before. */
export function quietProvider(id: string, url: string): StoredProvider | undefined {
  if (!hasTokens(id, url)) return undefined
  return storedProvider(id, url, `http://127.0.0.1:${CALLBACK_PORTS[0]}${CALLBACK_PATH}`)
}
