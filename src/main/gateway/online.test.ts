import { expect, test } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
import { isNetworkError, waitForOnline } from './online.ts'

let systemSaysOnline: boolean | null = true

useFreshHome()
useLocalPrograms()
useBareDesktop({
  power: {
    isOnline() {
      if (systemSaysOnline === null) throw new Error('unknown')
      return systemSaysOnline
    },
  },
})

test('any answer of the gateway means online, and the system is believed only when it says offline', async () => {
  answer('GET /health', { status: 503 })
  systemSaysOnline = null
  expect(await waitForOnline(0)).toBe(true)
  systemSaysOnline = false
  requests.length = 0
  expect(await waitForOnline(0)).toBe(false)
  expect(requests).toEqual([])

  setTimeout(() => {
    systemSaysOnline = true
  }, 30)
  expect(await waitForOnline(5000, 20)).toBe(true)
})

test.each([
  [new TypeError('fetch failed', { cause: Object.assign(new Error('x'), { code: 'ECONNREFUSED' }) }), true],
  [new Error('wrapped', { cause: new Error('read ECONNRESET') }), true],
  [Object.assign(new Error('x'), { code: 'EAI_AGAIN' }), true],
  [new DOMException('The operation was aborted due to timeout', 'TimeoutError'), true],
  [new Error('assist HTTP 500'), false],
  ['ENOTFOUND', false],
  [null, false],
])('%s is a network error: %s', (error, expected) => expect(isNetworkError(error)).toBe(expected))
