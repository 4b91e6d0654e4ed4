import { randomBytes } from 'node:crypto'
import { beforeEach } from 'vitest'
import { syncKeyOf } from '../../stand-ins/gateway/account.ts'
import { tokenOf } from '../../stand-ins/testing.ts'
import { readToken } from '../../stand-ins/tokens.ts'
import type { TestPage } from '../platform/desk/desk.ts'
import type { RecordingNotice } from '../shared/contract/recording.ts'
import { openMainWindow } from './main-window.ts'
import { openSpace } from './open-space.ts'
import { useSignedIn } from './signed-in.ts'

/**
 * For tests of what comes from the phone. The user is signed in here and on the phone, and the main window is open.
 * Call this before loading modules of the core, since these read the gateway's address when they are loaded.
 */
export async function usePhone() {
  process.env.OMBREL_FINALIZE_NO_CLI = '1'
  const { gateway, ask: phone, localService } = await useSignedIn()
  const { spaceFor } = await import('../main/account/account-space.ts')
  const { encryptFile, itemKey, keyId } = await import('../main/account/sync-envelope.ts')
  const { getIdentity } = await import('../main/service/local-service.ts')

  let received: TestPage['received']
  beforeEach(async () => {
    const { page } = await openMainWindow()
    received = page.received
    openSpace(spaceFor(await getIdentity()))
  })

  const accountKey = syncKeyOf(readToken(tokenOf())!)

  let uploads = Date.parse('2026-12-03T11:00:00Z')

  /**
   * Puts an item into the mailbox until `gateway.reset()`. `about` changes its description that isn't encrypted, and
   * `meta` the other one.
   */
  async function leave(
    kind: 'meetings' | 'clips',
    id: string,
    files: Record<string, string>,
    { meta = {}, key = accountKey, about = {} } = {},
  ): Promise<void> {
    const all = { 'meta.json': JSON.stringify({ files: Object.keys(files), ...meta }), ...files }
    const names = Object.keys(all).map((name) => ({ name }))
    const item = {
      id,
      kind,
      enc: true,
      kid: keyId(key),
      files: names,
      uploaded_at: new Date(uploads++).toISOString(),
      ...about,
    }
    await gateway.next({ path: `/v1/sync/${kind}`, method: 'DELETE', json: {}, times: 0 })
    for (const [name, text] of Object.entries(all)) {
      const base64 = encryptFile(Buffer.from(text), name, itemKey(key, kind, id)).toString('base64')
      await gateway.next({ path: `/v1/sync/${kind}/${id}/${name}`, base64, times: 0 })
    }
    await gateway.next({ path: `/v1/sync/${kind}`, json: { items: [item] }, times: 0 })
  }

  return {
    gateway,
    phone,
    leave,
    otherKey: randomBytes(32),
    /** Signs in another user, while the data of the first one is still open. */
    signInOther: () => localService().signIn({ name: 'Lena Fischer', email: 'lena@northpine.example' }),
    notices: () =>
      received
        .filter(([event]) => event === 'recording:notice')
        .map(([, notice]) => notice as RecordingNotice),
    /** Returns the requests for items since the last reset, without those for the lists of items. */
    asked: async () => {
      const all = await gateway.asked('/v1/sync/')
      return all
        .map(({ method, path }) => `${method} ${path.replace('/v1/sync/', '')}`)
        .filter((request) => /\/\d/.test(request))
    },
  }
}
