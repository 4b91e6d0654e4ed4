import { isOnDomain } from '../link-hosts.ts'

/** The services whose links in a calendar event lead to its call. */
const SERVICES: [name: string, domains: string[]][] = [
  ['Zoom', ['zoom.us']],
  ['Meet', ['meet.google.com']],
  ['Teams', ['teams.microsoft.com', 'teams.live.com']],
  ['Webex', ['webex.com']],
]

export function callService(link: string): string | null {
  const address = URL.parse(link)
  if (!address) return null
  return SERVICES.find(([, domains]) => domains.some((domain) => isOnDomain(address, domain)))?.[0] ?? null
}
