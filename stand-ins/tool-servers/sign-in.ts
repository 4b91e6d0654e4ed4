// The sign-in to a stand-in tool server. It is as strict as real ones: every refresh token is accepted only once.

import { randomUUID } from 'node:crypto'
import { InvalidGrantError, InvalidTokenError } from '@modelcontextprotocol/sdk/server/auth/errors.js'
import type {
  AuthorizationParams,
  OAuthServerProvider,
} from '@modelcontextprotocol/sdk/server/auth/provider.js'
import type { OAuthClientInformationFull, OAuthTokens } from '@modelcontextprotocol/sdk/shared/auth.js'
import { escapeHtml } from '../../src/shared/escape-html.ts'
import { page } from '../gateway/pages.ts'
import { say } from '../machine-language.ts'

export interface SignIn extends OAuthServerProvider {
  /** No longer accepts the access tokens that it has issued. They can be refreshed. */
  expireTokens(): void
  /** Forgets everybody who has signed in. */
  forgetEverybody(): void
}

/**
 * Five minutes, or 300 in the seconds that expires_in uses.
 */
const TOKEN_LIVES_MS = 5 * 60_000

/**
 * Keeps all state of the sign-in in memory, separately for each call. A sign-in passes through it
 * in order: a client registers, authorize() stores a code, challengeForAuthorizationCode() reads
 * it, exchangeAuthorizationCode() uses it up, and issue() hands out the first pair of tokens.
 */
export function signInPages(): SignIn {
  const clients = new Map<string, OAuthClientInformationFull>()
  const codes = new Map<string, AuthorizationParams>()
  const accessTokens = new Map<string, number>()
  const refreshTokens = new Set<string>()

  // Access tokens are stored with the moment they expire, in milliseconds. Refresh tokens have no
  // expiry; they last until they are used or everybody is forgotten.
  function issue(): OAuthTokens {
    const [access, refresh] = [`access-${randomUUID()}`, `refresh-${randomUUID()}`]
    accessTokens.set(access, Date.now() + TOKEN_LIVES_MS)
    refreshTokens.add(refresh)
    return {
      access_token: access,
      refresh_token: refresh,
      token_type: 'bearer',
      expires_in: TOKEN_LIVES_MS / 1000,
    }
  }

  return {
    clientsStore: {
      getClient: (id) => clients.get(id),
      registerClient(client) {
        // The registration handler of the library has already added the client_id, which the
        // declared type of the parameter leaves out.
        const registered = client as OAuthClientInformationFull
        clients.set(registered.client_id, registered)
        return registered
      },
    },
    async authorize(client, params, response) {
      const code = randomUUID()
      codes.set(code, params)
      // Builds the address that leads back to the client, for both links. The state is returned as
      // it came, so the client can match the answer to its request. It is escaped because it is
      // placed in an href.
      const back = (answer: Record<string, string>) =>
        escapeHtml(`${params.redirectUri}?${new URLSearchParams({ ...answer, state: params.state ?? '' })}`)
      // The client chose this name when it registered, so it is escaped before it goes into the
      // page.
      const name = escapeHtml(client.client_name ?? say({ en: 'This application', zh: '这个应用' }))
      response.type('html').send(
        page(
          say({ en: 'Sign in', zh: '登录' }),
          `<h1>${say({ en: `May ${name} book rooms for you?`, zh: `允许 ${name} 替你订会议室吗？` })}</h1>
          <p>${say({ en: 'This stands in the place of the office’s own sign-in.', zh: '这个页面代替公司自己的登录页面。' })}</p>
          <p><a id="allow" href="${back({ code })}">${say({ en: 'Allow', zh: '允许' })}</a></p>
          <p><a id="refuse" href="${back({ error: 'access_denied' })}">${say({ en: 'Cancel', zh: '取消' })}</a></p>`,
        ),
      )
    },
    // The library calls this before the exchange, to compare the challenge with the client's
    // verifier. The code must therefore stay in the map here; only the exchange removes it.
    async challengeForAuthorizationCode(_client, code) {
      const asked = codes.get(code)
      if (!asked) throw new InvalidGrantError('This code is unknown or was used before.')
      return asked.codeChallenge
    },
    async exchangeAuthorizationCode(_client, code) {
      // delete() returns false if the code isn't there, so checking and using it up are one step,
      // and a second exchange fails.
      if (!codes.delete(code)) throw new InvalidGrantError('This code is unknown or was used before.')
      return issue()
    },
    async exchangeRefreshToken(_client, token) {
      // Used up in the same way. Each refresh gives a new pair, so the client has to store the new
      // refresh token; the earlier access token still runs until its own expiry.
      if (!refreshTokens.delete(token)) throw new InvalidGrantError('This token was used before.')
      return issue()
    },
    async verifyAccessToken(token) {
      // An unknown token counts as expired at 0, so it fails in the same way as one that ran out.
      // This is how clearing the map makes clients refresh.
      const expiresAt = accessTokens.get(token) ?? 0
      if (expiresAt < Date.now()) throw new InvalidTokenError('Sign in again.')
      // The library expects seconds: 1,700,000,300,000 milliseconds become 1,700,000,300.
      return { token, clientId: 'ombrel', scopes: [], expiresAt: expiresAt / 1000 }
    },
    // Leaves the refresh tokens alone, so clients can go on without a new sign-in.
    expireTokens: () => accessTokens.clear(),
    forgetEverybody() {
      // With the clients gone too, a client has to register again before it can sign in.
      for (const tokens of [clients, accessTokens, refreshTokens]) tokens.clear()
    },
  }
}
