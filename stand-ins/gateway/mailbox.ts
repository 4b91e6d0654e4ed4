/*
 * Keeps encrypted files for each signed-in user and hands them back as they came, without opening
 * them. Items from the phone can be listed, fetched file by file and deleted. The machines' own
 * files are written, read and deleted by name. Contents are held as base64 in the shared `state`,
 * and each change is followed by `save`.
 */
import { createHash } from 'node:crypto'
import { json, type Routes } from '../serving.ts'
import { signedIn } from './account.ts'
import type { HostedMemory, SealedFile } from './state.ts'

/** A value that changes whenever the file changes. */
const etagOf = ({ base64 }: SealedFile) => createHash('sha256').update(base64).digest('hex').slice(0, 16)

/**
 * Captures two values, which reach the handlers as `kind` and `id`. The id itself contains a
 * slash: digits and hyphens stand before it, a name after it.
 */
const ITEM = '/v1/sync/(meetings|clips)/([\\d-]+/[^/]+)'

/**
 * The requests for items that the user's phone has sent, and for the encrypted files with which the user's machines
 * synchronise.
 */
export function mailboxRoutes({ state, save }: HostedMemory): Routes {
  const phoneItems = (userId: string) => state.phoneItems[userId] ?? []

  return {
    'GET /v1/sync/(meetings|clips)': signedIn(({ userId }, _, kind) => {
      const items = phoneItems(userId).filter((item) => item.kind === kind)
      // Sizes are worked out from the base64 text, in which four characters stand for three bytes:
      // 8 characters give 6.
      return json({
        items: items.map(({ id, kid, uploadedAt, files }) => ({
          id,
          kind,
          enc: true,
          kid,
          uploaded_at: uploadedAt,
          files: Object.entries(files).map(([name, { length }]) => ({ name, bytes: (length * 3) / 4 })),
        })),
      })
    }),
    [`GET ${ITEM}/([^/]+)`]: signedIn(({ userId }, _, kind, id, name = '') => {
      const file = phoneItems(userId).find((item) => item.kind === kind && item.id === id)?.files[name]
      return file ? { body: Buffer.from(file, 'base64') } : json({ error: 'not found' }, 404)
    }),
    [`DELETE ${ITEM}`]: signedIn(({ userId }, _, kind, id) => {
      // An item stays if its kind or its id differs. Deleting one that is already gone changes
      // nothing and still answers `ok`.
      state.phoneItems[userId] = phoneItems(userId).filter((item) => item.kind !== kind || item.id !== id)
      save()
      return json({ ok: true })
    }),
    'PUT /v1/state/([a-z-]+)': signedIn(({ userId }, { body, query }, name = '') => {
      const file = { kid: query.get('kid') ?? '', base64: body.toString('base64') }
      // Copies the user's other files into the new object, so only the file with this name is
      // replaced.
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
    // The file is only deleted if it hasn't changed since the caller read it.
    'DELETE /v1/state/([a-z-]+)': signedIn(({ userId }, { query }, name = '') => {
      const file = state.mailbox[userId]?.[name]
      // A file that is gone gets the same 412 as one with another etag.
      if (!file || etagOf(file) !== query.get('etag')) return json({ error: 'changed' }, 412)
      delete state.mailbox[userId]?.[name]
      save()
      return json({ ok: true })
    }),
  }
}
