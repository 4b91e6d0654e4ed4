/*
 * Runs the vault client against prepared HTTP answers and checks both what callers get back and
 * what was sent. One prepared answer serves repeated calls to its route until `answer` replaces
 * it, so several functions can be checked against the same reply. Reading the connections reports
 * a failure as null, while changes report it as an error text.
 */
import { expect, test } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import {
  disconnectProvider,
  exchangeOAuthCode,
  getConnectionScopes,
  getConnections,
  getExpiredConnections,
  saveCredential,
} from './vault.ts'

useFreshHome()
useBareDesktop()
useLocalPrograms()

const VAULT = 'POST /functions/v1/credential-vault'

test('a service counts as connected only while the vault holds a token for it', async () => {
  const bindings = [
    { provider: 'github', has_token: true, status: 'active', scopes: ['repo'] },
    { provider: 'notion', has_token: true, status: 'revoked' },
    { provider: 'stripe', has_token: true },
    { provider: 'slack', has_token: false, status: 'revoked', scopes: ['chat'] },
  ]
  answer(VAULT, { body: { bindings } })
  expect(await getConnections()).toEqual(['github', 'notion', 'stripe'])
  // Stripe has no status, which counts as usable. Slack is revoked but has no token, so it is
  // dropped before the status is looked at.
  expect(await getExpiredConnections()).toEqual(['notion'])
  expect(await getConnectionScopes()).toEqual({ github: ['repo'], notion: [], stripe: [] })
  expect(requests.at(-1)?.headers.authorization).toBe('Bearer gateway-token')

  answer(VAULT, { status: 500 })
  // Null keeps a vault that can't be asked apart from an account without connections, which gives
  // an empty list.
  expect([await getConnections(), await getExpiredConnections()]).toEqual([null, null])
})

test('after a night, the vault is asked with a new token', async () => {
  // A 401 alone would end as null, so the list can only come from a second request.
  answer(VAULT, { status: 401 }, { body: { bindings: [{ provider: 'notion', has_token: true }] } })
  answer('POST /v1/auth/jwt/refresh', { body: { jwt: 'new-token' } })
  expect(await getConnections()).toEqual(['notion'])
})

test('a change that the vault refuses says so', async () => {
  const key = 'sk-secret'
  answer(VAULT, { status: 400, body: 'x'.repeat(200) })
  expect(await saveCredential('stripe', key)).toEqual({ ok: false, error: `HTTP 400 ${'x'.repeat(140)}` })
  expect(JSON.parse(requests.at(-1)!.body)).toEqual({
    action: 'store',
    provider: 'stripe',
    access_token: key,
    token_type: 'api_key',
    scopes: [],
  })
  expect(await disconnectProvider('stripe')).toEqual({
    ok: false,
    error: "Couldn't disconnect just now — try again in a moment.",
  })
  // The exchange reads the JSON body whatever the status, so the vault's own words get through a
  // 409.
  answer(VAULT, { status: 409, body: { success: false, error: 'code already used' } })
  expect(await exchangeOAuthCode('github', 'c', 'https://x')).toEqual({
    ok: false,
    error: 'code already used',
  })
  answer(VAULT, {})
  expect(await saveCredential('stripe', key)).toEqual({ ok: true })
  expect(await disconnectProvider('stripe')).toEqual({ ok: true })
})

test('nothing is sent while signed out', async () => {
  answer('GET /v1/auth/jwt', { status: 401 })
  // Being signed out is a known state with nothing connected, so the result is an empty list and
  // not null.
  expect(await getConnections()).toEqual([])
  const signIn = { ok: false, error: 'Not signed in — sign in to Ombrel first.' }
  expect(await disconnectProvider('github')).toEqual(signIn)
  expect(await exchangeOAuthCode('github', 'c', 'https://x')).toEqual(signIn)
  expect(await saveCredential('github', 'k')).toEqual({ ok: false, error: 'Not signed in' })
  expect(requests.some(({ route }) => route === VAULT)).toBe(false)
})
