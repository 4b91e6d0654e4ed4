// The sign-in of the tool: it prints a link to Google's page and waits for the browser to come back.

import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { say } from '../machine-language.ts'
import { googleAddress } from './addresses.ts'
import { GoogleRefusal } from './refusal.ts'
import { readClient, saveSession } from './session.ts'
import { issueRefreshToken, ownerOf } from './tokens.ts'
import { tellGoogle, toldGoogle } from './told.ts'

const REFUSALS: Record<string, GoogleRefusal> = {
  blocked: new GoogleRefusal(403, 'access_blocked: the app has not completed the Google verification', '', 2),
  'rejected client': new GoogleRefusal(401, 'invalid_client: The OAuth client was not found.', '', 2),
  'no network': new GoogleRefusal(503, 'dns error: failed to lookup address information', '', 4),
  broken: new GoogleRefusal(500, 'Internal error encountered.', ''),
  'wrong client': new GoogleRefusal(400, 'redirect_uri_mismatch', '', 2),
}

export async function signIn(scopes: string[]): Promise<void> {
  const client = readClient()
  const { fault = '' } = toldGoogle()
  if (REFUSALS[fault]) throw REFUSALS[fault]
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
  const email = await new Promise<string>((resolve, reject) => {
    server.on('request', (request, response) => {
      const { searchParams } = new URL(request.url ?? '/', redirect)
      const owner = ownerOf(searchParams.get('code') ?? '')
      const error = searchParams.get('error')
      if (!owner && !error) return void response.writeHead(404).end()
      response.setHeader('Content-Type', 'text/html; charset=utf-8')
      const title = owner
        ? say({ en: 'Signed in', zh: '已登录' })
        : say({ en: 'Not signed in', zh: '没有登录' })
      response.end(`<h1>${title}</h1>${say({ en: 'You can close this tab.', zh: '这个标签页可以关掉了。' })}`)
      if (owner) resolve(owner)
      else reject(new GoogleRefusal(401, `Authentication failed: ${error}`, '', 2))
    })
  })
  saveSession({ email, scopes, refresh_token: issueRefreshToken(email) })
  if (fault === 'expired') tellGoogle()
  if (fault === 'ends badly') throw new GoogleRefusal(500, 'The sign-in could not be checked.', '')
}
