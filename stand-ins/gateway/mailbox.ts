import { createHash } from 'node:crypto'
import { json, type Routes } from '../serving.ts'
import { signedIn } from './account.ts'
import type { HostedMemory, SealedFile } from './state.ts'

/** Changes with every change of the file. */
const etagOf = ({ base64 }: SealedFile) => createHash('sha256').update(base64).digest('hex').slice(0, 16)

/** The sealed files by which the user's machines tell each other what they have. */
export function mailboxRoutes({ state, save }: HostedMemory): Routes {
  return {
    'PUT /v1/state/([a-z-]+)': signedIn(({ userId }, { body, query }, name = '') => {
      const file = { kid: query.get('kid') ?? '', base64: body.toString('base64') }
      state.mailbox[userId] = { ...state.mailbox[userId], [name]: file }
      save()
      return json({ ok: true })
    }),
    'GET /v1/state/([a-z-]+)': signedIn(({ userId }, _, name = '') => {
      const file = state.mailbox[userId]?.[name]
      if (!file) return json({ error: 'not found' }, 404)
      const headers = { etag: etagOf(file), 'x-ombrel-kid': file.kid }
      return { headers, body: Buffer.from(file.base64, 'base64') }
    }),
    // What came after the caller had looked stays.
    'DELETE /v1/state/([a-z-]+)': signedIn(({ userId }, { query }, name = '') => {
      const file = state.mailbox[userId]?.[name]
      if (!file || etagOf(file) !== query.get('etag')) return json({ error: 'changed' }, 412)
      delete state.mailbox[userId]?.[name]
      save()
      return json({ ok: true })
    }),
  }
}
