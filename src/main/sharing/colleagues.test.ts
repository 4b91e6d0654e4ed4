import { setTimeout as delay } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { changeSettings } from '../foundation/settings.ts'
import { getDiscoverable, setDiscoverable } from './colleagues.ts'

useFreshHome()
useBareDesktop()
useLocalPrograms()

const SETTING = '/v1/share/discoverable'
const sent = () =>
  requests.filter(({ route }) => route === `POST ${SETTING}`).map(({ body }) => JSON.parse(body).on)

test('when the user switches several times quickly, the gateway gets the choices one at a time and in order', async () => {
  answer(`GET ${SETTING}`, { body: { org: 'Northpine', on: true } })
  expect(await getDiscoverable()).toEqual({ org: 'Northpine', on: true })
  expect(sent()).toEqual([])

  let runningRequests = 0
  answer(`POST ${SETTING}`, async ({ body }) => {
    runningRequests += 1
    await delay(10)
    // Two requests at the same time could arrive in the wrong order.
    const status = runningRequests === 1 ? 200 : 500
    runningRequests -= 1
    return { status, body: { org: 'Northpine', on: JSON.parse(body).on } }
  })
  const answers = await Promise.all([false, true, false].map(setDiscoverable))
  expect(answers.map(({ on }) => on)).toEqual([false, true, false])
  expect(sent()).toEqual([false, true, false])
})

test('an error of the gateway is reported, and the next choice is still sent', async () => {
  answer(`POST ${SETTING}`, { status: 500 }, { body: { org: 'Northpine', on: false } })
  await expect(setDiscoverable(false)).rejects.toThrow("Couldn't save that setting.")
  expect(await setDiscoverable(false)).toEqual({ org: 'Northpine', on: false })
})

test('somebody who isn’t signed in is told so, in any language', async () => {
  changeSettings({ uiLanguage: 'zh' })
  answer(`GET ${SETTING}`, { status: 401, body: {} })
  expect(await getDiscoverable()).toEqual({ org: null, on: false, isSignedOut: true })
})
