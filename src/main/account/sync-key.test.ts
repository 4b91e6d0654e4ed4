/*
 * Runs the sync key code against a scripted gateway and a fake keychain, in the data space of the
 * user "kim". `signIn` sets both the identity that the service reports and the open space, and
 * tests then change one of them to make the two disagree. The time of the last fetch lives in the
 * tested module and outlasts a test, so the tests pass `true` to force a fetch unless they are
 * about the ten minutes.
 */
import { readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test, vi } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { openSpace } from '../../testing/open-space.ts'
import { spaceDir } from './space-links.ts'
import { keyId } from './sync-envelope.ts'
import { ensureSyncKey, findSyncKey, loadSyncKey, syncKeyStatus } from './sync-key.ts'

useFreshHome()
useLocalPrograms()

/**
 * Reversing twice restores the text, so this one function both seals and unseals, while the sealed
 * text still differs from the plain one.
 */
const reversed = (text: string) => [...text].reverse().join('')
let keychainWorks: boolean

useBareDesktop({
  keychain: {
    // Read anew at each call, so a test can switch the keychain off halfway.
    isAvailable: () => keychainWorks,
    seal: (text) => Buffer.from(reversed(text)),
    unseal: (sealed) => reversed(Buffer.from(sealed).toString()),
  },
})

beforeEach(() => {
  keychainWorks = true
  signIn('kim')
})

function signIn(userId: string): void {
  answer('GET /v1/me', { body: { signed_in: true, user_id: userId } })
  openSpace(userId)
}

const key = (n: number) => Buffer.alloc(32, n)
/**
 * A `kid` that doesn't match the served key makes the fetch count as failed.
 */
const serve = (served: Buffer, kid = keyId(served)) =>
  answer('GET /v1/sync/key', { body: { key_b64: served.toString('base64'), kid } })
const fetches = () => requests.filter(({ route }) => route === 'GET /v1/sync/key').length

test('the key is fetched once in ten minutes and kept sealed', async () => {
  // Only `Date` is faked, so real timers keep running for the requests.
  vi.useFakeTimers({ toFake: ['Date'] })
  try {
    serve(key(1))
    expect(await ensureSyncKey(true)).toEqual(key(1))
    expect(await ensureSyncKey()).toEqual(key(1))
    expect(fetches()).toBe(1)
    // A key counts as fresh while its age is below 600,000 ms, so this is just past the limit.
    vi.setSystemTime(Date.now() + 600_001)
    await ensureSyncKey()
    expect(fetches()).toBe(2)
  } finally {
    vi.useRealTimers()
  }
  const file = `${spaceDir('kim')}/sync-key`
  // The mask removes the file type bits and leaves the permissions.
  expect(statSync(file).mode & 0o777).toBe(0o600)
  expect(readFileSync(file, 'utf8')).not.toContain(key(1).toString('base64url'))
  expect(syncKeyStatus()).toEqual({ present: true, kid: keyId(key(1)) })
})

test('the last five keys that were replaced are kept', async () => {
  // After 7 the replaced keys are 6, 5, 4, 3, 2, and 1 has dropped out. When 3 returns it leaves
  // that list and 7 joins it, which gives 7, 6, 5, 4, 2.
  for (const n of [1, 2, 3, 4, 5, 6, 7, 3]) {
    serve(key(n))
    await ensureSyncKey(true)
  }
  expect(loadSyncKey()).toEqual(key(3))
  expect([1, 2, 3, 4, 5, 6, 7].filter((n) => findSyncKey(keyId(key(n))))).toEqual([2, 3, 4, 5, 6, 7])
})

test('when no valid key can be fetched, the stored one stays in use', async () => {
  serve(key(1))
  await ensureSyncKey(true)

  serve(key(2), 'another key id')
  expect(await ensureSyncKey(true)).toEqual(key(1))
  // Three ways to fail: an error status, a body that makes the JSON parser throw, and a key of 3
  // bytes instead of 32.
  answer('GET /v1/sync/key', { status: 503 }, { body: 'no json' }, { body: { key_b64: 'AAAA' } })
  for (let n = 0; n < 3; n++) expect(await ensureSyncKey(true)).toEqual(key(1))
  answer('GET /v1/me', { status: 401 })
  expect(await ensureSyncKey(true)).toEqual(key(1))
  expect(loadSyncKey()).toEqual(key(1))

  keychainWorks = false
  expect(loadSyncKey()).toBeNull()
})

test('an account never gets the key of another', async () => {
  serve(key(1))
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'lee' } })
  expect(await ensureSyncKey(true)).toBeNull()
  // The mismatch is noticed before the gateway is asked for a key.
  expect(fetches()).toBe(0)

  // The account changes while the gateway answers.
  answer(
    'GET /v1/me',
    { body: { signed_in: true, user_id: 'kim' } },
    { body: { signed_in: true, user_id: 'lee' } },
  )
  expect(await ensureSyncKey(true)).toBeNull()
  expect(loadSyncKey()).toBeNull()

  // The account changes again, this time together with the data folder.
  answer('GET /v1/me', { body: { signed_in: true, user_id: 'kim' } }, () => {
    // The identity and the open space now agree with each other. Only the comparison with the
    // space noted at the start of the call reveals the change.
    openSpace('lee')
    return { body: { signed_in: true, user_id: 'lee' } }
  })
  expect(await ensureSyncKey(true)).toBeNull()
  expect(loadSyncKey()).toBeNull()

  openSpace('local')
  expect(await ensureSyncKey(true)).toBeNull()
  expect(syncKeyStatus()).toEqual({ present: false })
})

test('the single key of earlier versions is still read', () => {
  // The unsealed text doesn't start with "{", so it is read as a bare key with no replaced ones.
  writeFileSync(`${spaceDir('kim')}/sync-key`, reversed(key(9).toString('base64url')))
  expect(loadSyncKey()).toEqual(key(9))
})

test('a file of keys that can not be read is set aside', async () => {
  // Unsealed, this is neither a JSON object nor a key of 32 bytes, so the ring counts as
  // unreadable and is copied before the new one is written.
  writeFileSync(`${spaceDir('kim')}/sync-key`, 'half a ri')
  serve(key(1))
  expect(await ensureSyncKey(true)).toEqual(key(1))
  expect(loadSyncKey()).toEqual(key(1))
  const [kept] = readdirSync(spaceDir('kim')).filter((name) => name.startsWith('sync-key.bad-'))
  expect(readFileSync(`${spaceDir('kim')}/${kept}`, 'utf8')).toBe('half a ri')
})
