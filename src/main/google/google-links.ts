// The addresses of Google's pages and interfaces.

import { GOOGLE_URL } from '../foundation/network/addresses.ts'

export function googleAddress(host: string, path: string): string {
  return GOOGLE_URL ? `${GOOGLE_URL}/${host}${path}` : `https://${host}${path}`
}

/** Returns whether a link leads to a page of one of these hosts, whose path begins with one of the given paths. */
export function isGoogleLink(link: string, hosts: string[], paths = ['/']): boolean {
  const address = URL.parse(link)
  if (!address) return false
  return hosts.some((host) =>
    [`https://${host}`, googleAddress(host, '')].some((site) => {
      const { origin, pathname } = new URL(site)
      const path = pathname.replace(/\/$/, '')
      return address.origin === origin && paths.some((start) => address.pathname.startsWith(path + start))
    }),
  )
}

/** Returns the first such link in a text that a program has printed. */
export function findGoogleLink(printed: string, hosts: string[], paths?: string[]): string | undefined {
  const links = printed.match(/https?:\/\/[^\s"'\\)]+/g) ?? []
  return links
    .map((link) => link.replace(/(?<![.,;])[.,;]+$/, ''))
    .find((link) => isGoogleLink(link, hosts, paths))
}
