import { isOnDomain } from '../link-hosts.ts'

/** The services for calls, with the domains of their links. */
const SERVICES: [name: string, domains: string[]][] = [
  ['Zoom', ['zoom.us']],
  ['Meet', ['meet.google.com']],
  ['Teams', ['teams.microsoft.com', 'teams.live.com']],
  ['Webex', ['webex.com']],
]

/** The service of the call that a link leads to; null if it leads to no call. */
export function callService(link: string): string | null {
  const address = URL.parse(link)
  if (!address) return null
  return SERVICES.find(([, domains]) => domains.some((domain) => isOnDomain(address, domain)))?.[0] ?? null
}
