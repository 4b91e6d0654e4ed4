import { mkdirSync, rmSync } from 'node:fs'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { TestPage } from '../../../platform/desk/desk.ts'
import { RECORDING_CONSENT_DEFAULTS } from '../../../shared/defaults.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms, writeEndpoint } from '../../../testing/local-programs.ts'
import { openMainWindow } from '../../../testing/main-window.ts'
import { openSpace } from '../../../testing/open-space.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { runningWork, setRunningWork } from '../../foundation/running-work.ts'
import { readSetting } from '../../foundation/settings.ts'
import { registerRequests } from './register.ts'

useFreshHome()
useLocalPrograms()

let page: TestPage
beforeEach(async () => {
  // The Chinese locale is what 'auto' resolves to below, and the reason why error sentences are
  // expected in Chinese unless a test switches to English.
  page = (await openMainWindow({ locale: 'zh-CN' })).page
  registerRequests()
  // A restart of the local service finds nothing to end and nothing to start.
  process.env.OMBREL_DAEMON_BIN = dataPath('no-daemon')
})
afterEach(() => {
  delete process.env.OMBREL_DAEMON_BIN
  // These flags are module state. A recording left on by one test would make the account requests
  // of the next one answer as busy.
  setRunningWork({ isRecording: false, isAccountUnclear: false, isRelaunching: false })
})

const VAULT = 'POST /functions/v1/credential-vault'
/**
 * Ending a share rejects where the other actions resolve to an object with `ok`. This turns both
 * outcomes into that shape, so that one assertion fits the whole table of cases.
 */
const refusalOf = (asked: Promise<unknown>) =>
  asked.then(
    () => ({ ok: true }),
    () => ({ ok: false }),
  )
/**
 * Matches by prefix, so a route with a query is found too: 'GET /v1/org/members' finds the request
 * that goes on with '?q=kim&offset=0&'.
 */
const asked = (route: string) => requests.filter((request) => request.route.startsWith(route))

test('a page can change the settings, and gets the values that are now in effect', async () => {
  // 'fr' is no interface language, so the setting falls back to 'auto', which gives 'zh' from the
  // window's locale.
  expect(await page.ask('settings:setUiLanguage', 'fr')).toEqual({ setting: 'auto', effective: 'zh' })
  expect(await page.ask('settings:setUiLanguage', 'en')).toEqual({ setting: 'en', effective: 'en' })
  expect(page.received.splice(0)).toEqual([
    ['settings:uiLanguageChanged', 'zh'],
    ['settings:uiLanguageChanged', 'en'],
  ])
  await page.ask('settings:setDefaultLanguage', 'ja')
  expect(readSetting('defaultLanguage')).toBe('ja')
  // 'no' is not a boolean, so `enabled` is ignored and keeps its default, while the valid name in
  // the same patch is stored.
  expect(await page.ask('settings:setWhoIsSpeaking', { selfName: 'Kim', enabled: 'no' })).toEqual({
    enabled: true,
    selfName: 'Kim',
    appleReminders: true,
  })
  // Not even a mistake of a page turns off the notice that others are recorded.
  const consent = { consentNotice: 'false', consentAcknowledged: 1, readScreen: false }
  expect(await page.ask('settings:setRecordingConsent', consent)).toEqual({
    ...RECORDING_CONSENT_DEFAULTS,
    readScreen: false,
  })
  // An interval above the limit is cut down to it rather than refused: 500 becomes 240.
  expect(await page.ask('heartbeat:set', { intervalMin: 500 })).toMatchObject({ intervalMin: 240 })
  expect(await page.ask('settings:get')).toMatchObject({ uiLanguage: 'en', defaultLanguage: 'ja' })
  expect(await page.ask('wiki:setCaptureWiki')).toBeUndefined()
  expect(await page.ask('wiki:getCaptureWiki')).toBe('default')
})

test("a change that cannot be stored fails with a sentence in the user's language", async () => {
  // A folder in the place of the settings file makes writing fail. The file has to go first,
  // because `mkdirSync` throws where a file already has that name.
  rmSync(dataPath('desktop-settings.json'), { force: true })
  mkdirSync(dataPath('desktop-settings.json'), { recursive: true })
  await expect(page.ask('notes:setOffer', false)).rejects.toThrow('没能保存——Ombrel 的数据文件夹')
})

test('every window hears of a new picture of the assistant, but not of its other settings', async () => {
  await page.ask('settings:setAssistant', { addressAs: 'Captain' })
  expect(page.received).toEqual([])
  const { avatar } = (await page.ask('settings:getAssistant')) as { avatar: string }
  // The picture sent back is the one just read, so it is the presence of `avatar` in the patch
  // that triggers the message, not a change of its value.
  await page.ask('settings:setAssistant', { avatar })
  expect(page.received).toEqual([['avatar:changed']])
})

test('the account stays as it is while a meeting is being recorded', async () => {
  setRunningWork({ isRecording: true })
  expect(await page.ask('account:login')).toEqual({ ok: false, busy: true })
  expect(await page.ask('account:logout')).toEqual({ ok: false, busy: true })
  expect(await page.ask('account:delete')).toEqual({
    ok: false,
    message: '正在录音——请先结束录音，再删除账号。',
  })
  // The refusal comes before anything is sent: the server got no request and the page no message.
  expect([requests, page.received]).toEqual([[], []])
})

// A failure of the server gets a general sentence and an expired sign-in its own one, but the
// message that comes with the 409 is shown word for word.
test.each([
  [
    { status: 500 },
    "Ombrel's server couldn't finish that just now — nothing was changed. Try again in a few minutes.",
  ],
  [{ status: 401 }, 'Please sign in again, then try once more.'],
  [{ status: 409, body: { message: 'Hand over your team first.' } }, 'Hand over your team first.'],
])('a refused deletion of the account leaves the user signed in: %j', async (refusal, message) => {
  answer('DELETE /v1/account', refusal)
  await page.ask('settings:setUiLanguage', 'en')
  expect(await page.ask('account:delete')).toEqual({ ok: false, message })
  expect(asked('DELETE /v1/account')).toHaveLength(1)
  // Signing out belongs after a successful deletion. After a refusal the user would otherwise lose
  // the session while the account still exists.
  expect(asked('POST /v1/auth/logout')).toEqual([])
})

// The actions are functions because this table is built while the tests are being collected, when
// `page` has no value yet; it is assigned before each test.
test.each<[what: string, route: string, ask: () => unknown]>([
  ['deleting the account', 'DELETE /v1/account', () => page.ask('account:delete')],
  ['leaving the team', 'POST /v1/org/leave', () => page.ask('team:leave')],
  ['disconnecting a service', VAULT, () => page.ask('tools:disconnect', 'slack')],
  ['storing a key', VAULT, () => page.ask('tools:saveCredential', 'stripe', 'key')],
  ['ending a share', 'DELETE /v1/share/s1', () => refusalOf(page.ask('share:revoke', { id: 's1' }))],
])('%s counts as failed when a filter in the network answers with a web page', async (_, route, ask) => {
  openSpace('kim')
  // Neither status may count as the server's word when the body is a web page: 200 would look like
  // success, and 404 as if the thing were already gone.
  for (const status of [200, 404]) {
    answer(route, { status, body: '<!doctype html><title>Blocked by your company</title>' })
    expect(await ask()).toMatchObject({ ok: false })
  }
  expect(asked(route)).toHaveLength(2)
  expect(asked('POST /v1/auth/logout')).toEqual([])
})

test('after the account was deleted, the user is signed out before a recording can begin', async () => {
  openSpace('kim')
  let mayRecord = true
  // Runs while the deletion is being answered and notes whether a recording could begin at that
  // moment. As `mayRecord` starts as true, ending up false also proves that the deletion request
  // arrived.
  answer('DELETE /v1/account', () => {
    mayRecord = !runningWork.isAccountChanging
    return {}
  })
  answer('POST /v1/auth/logout', { body: { accounts: 0 } })
  answer('GET /health', {})
  // The page isn't told: it would show a signed-out account for a moment before the application restarts.
  expect(await page.ask('account:delete')).toEqual({ ok: true, relaunching: true })
  expect(asked('POST /v1/auth/logout')).toHaveLength(1)
  expect(page.received).toEqual([])
  // The first value was taken during the deletion, when the account was marked as changing; the
  // second shows that the mark is gone again afterwards.
  expect([mayRecord, runningWork.isAccountChanging]).toEqual([false, false])
})

test('an account is not deleted without a connection', async () => {
  // Nothing is expected to listen on this local port, so connecting fails. The status request
  // below confirms that before the deletion is tried.
  writeEndpoint('http://127.0.0.1:1')
  expect(await page.ask('daemon:status')).toMatchObject({ reachable: false })
  expect(await page.ask('account:delete')).toEqual({
    ok: false,
    message: '无法连接 Ombrel 的服务器——请检查网络后重试。',
  })
})

test('the main window reads the team again after the user has joined one', async () => {
  // The replies are used up in order: the first attempt to join gets the 404, the second one the
  // role.
  answer('POST /v1/org/join', { status: 404 }, { body: { role: 'member' } })
  expect(await page.ask('team:join', 7)).toMatchObject({ ok: false })
  expect(page.received).toEqual([])
  expect(await page.ask('team:join', 'token')).toEqual({ ok: true, value: { role: 'member' } })
  expect(page.received).toEqual([['connections-changed']])
  // The number 7 is not text and reaches the server as an empty token.
  expect(asked('POST /v1/org/join').map(({ body }) => JSON.parse(body).token)).toEqual(['', 'token'])

  await page.ask('team:members', { q: 'kim', offset: 'all' })
  // An offset that is no number becomes 0, the start of the list.
  expect(asked('GET /v1/org/members')[0]?.route).toContain('?q=kim&offset=0&')
})
