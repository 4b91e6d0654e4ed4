/*
 * Checks which typed addresses are stored as the proxy, and that unusable ones already in the
 * settings are read as none.
 */
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { getGoogleProxy, setGoogleProxy } from './proxy.ts'

useFreshHome()

test('only a usable address counts as the proxy', () => {
  const read = (proxy: string) => {
    setGoogleProxy(proxy)
    return getGoogleProxy()
  }
  expect(read('socks5h://127.0.0.1:1080')).toBe('socks5h://127.0.0.1:1080')
  expect(read(' proxy:8080 ')).toBe('http://proxy:8080')
  for (const proxy of ['ftp://x', 'http://a b', 'http://', 'a b'])
    expect(() => read(proxy)).toThrow('not the address')
  // The refused addresses threw before anything was saved, so the last good one remains.
  expect(getGoogleProxy()).toBe('http://proxy:8080')
  expect(read('')).toBe('')
  // These values are written straight into the settings, past the check in setGoogleProxy.
  for (const proxy of ['ftp://x', 7]) {
    writeData('desktop-settings.json', { google: { proxy } })
    expect(getGoogleProxy()).toBe('')
  }
})
