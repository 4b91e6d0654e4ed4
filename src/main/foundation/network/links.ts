import { desktop } from '../../../platform/desktop.ts'
import { isOnDomain } from '../../../shared/link-hosts.ts'
import { OPENED_OUTSIDE } from '../../../shared/link-parts.ts'
import { SITE_URL } from './addresses.ts'

/** Opens a web or mail address in the user's browser or mail program. Other kinds of addresses are ignored. */
export function openExternalSafe(url: string): void {
  const address = URL.parse(url)
  if (!address || !OPENED_OUTSIDE.includes(address.protocol)) return
  desktop.open.link(address.href).catch((error) => console.warn('[windows] could not open a link:', error))
}

/** Opens a page of Ombrel's web site, given by its path or its whole address. Addresses of other sites are ignored. */
export function openSitePage(pathOrUrl: string): void {
  const address = URL.parse(pathOrUrl, `${SITE_URL}/`)
  if (address && isOnSite(address)) openExternalSafe(address.href)
}

function isOnSite(address: URL): boolean {
  const site = new URL(SITE_URL)
  if (address.origin === site.origin) return true
  return address.protocol === 'https:' && isOnDomain(address, site.hostname)
}
