// The sign-in of the tool: it prints a link to Google's page and waits until the browser comes back with the user's consent. It doesn't
// notice when the user refuses there.

import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { say } from '../machine-language.ts'
import { googleAddress } from './addresses.ts'
import { GoogleRefusal } from './refusal.ts'
import { readClient, saveSession } from './session.ts'
import { issueRefreshToken, ownerOf } from './tokens.ts'
import { tellGoogle, toldGoogle } from './told.ts'

/** Why the tool can't use the consent. */
const REFUSALS: Record<string, GoogleRefusal> = {
  blocked: new GoogleRefusal(403, 'access_blocked: the app has not completed the Google verification', '', 2),
  'rejected client': new GoogleRefusal(401, 'invalid_client: The OAuth client was not found.', '', 2),
  'no network': new GoogleRefusal(401, 'Connection failure: error sending request', 'authError', 2),
  'wrong client': new GoogleRefusal(400, 'redirect_uri_mismatch', '', 2),
}

export async function signIn(scopes: string[]): Promise<void> {
  const client = readClient()
  const { fault = '' } = toldGoogle()
  if (fault === 'broken') throw new GoogleRefusal(500, 'Internal error encountered.', '')
  const server = createServer()
  server.listen(0, '127.0.0.1')
  await once(server, 'listening')
  const redirect = `http://localhost:${(server.address() as AddressInfo).port}`
  const asked = new URLSearchParams({
    client_id: client.client_id,
    redirect_uri: redirect,
    response_type: 'code',
    access_type: 'offline',
    scope: scopes.join(' '),
  })
  const link = `${googleAddress('accounts.google.com', '/o/oauth2/auth')}?${asked}`
  console.error(`Open this URL in your browser to authenticate:\n\n  ${link}\n`)
  const email = await new Promise<string>((resolve) => {
    server.on('request', (request, response) => {
      const { searchParams } = new URL(request.url ?? '/', redirect)
      const owner = ownerOf(searchParams.get('code') ?? '')
      if (!owner && !searchParams.has('error')) return void response.writeHead(404).end()
      response.setHeader('Content-Type', 'text/html; charset=utf-8')
      const title = owner
        ? say({ en: 'Signed in', zh: '已登录' })
        : say({ en: 'Not signed in', zh: '没有登录' })
      response.end(`<h1>${title}</h1>${say({ en: 'You can close this tab.', zh: '这个标签页可以关掉了。' })}`)
      if (owner) resolve(owner)
    })
  })
  if (fault === 'breaks off') process.exit(1)
  if (REFUSALS[fault]) throw REFUSALS[fault]
  saveSession({ email, scopes, refresh_token: issueRefreshToken(email) })
  if (fault === 'expired') tellGoogle()
  if (fault === 'ends badly') throw new GoogleRefusal(500, 'The sign-in could not be checked.', '')
}
