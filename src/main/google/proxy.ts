// The proxy through which the user reaches Google, where the network needs one.

import { changeSettings, readSetting } from '../foundation/settings.ts'

const PROXY = /^(?:https?|socks5h?):\/\/\S+$/

/** Returns the address; an empty text when none or an unusable one is set. */
export function getGoogleProxy(): string {
  const { proxy } = readSetting('google')
  return PROXY.test(proxy) ? proxy : ''
}

/** Throws an error if the address can't be used. Without "http://" before it, that is what is meant. */
export function setGoogleProxy(typed: string): void {
  const address = typed.trim().slice(0, 200)
  const proxy = !address || address.includes('://') ? address : `http://${address}`
  if (proxy && !PROXY.test(proxy)) throw new Error('This is not the address of a proxy.')
  changeSettings({ google: { proxy } })
}
