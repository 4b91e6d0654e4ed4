// Where a link leads. The sender can write any name into any part of a link, so only its parsed host counts.

/** Whether an address is on a domain or on one of its subdomains. */
export function isOnDomain({ hostname }: URL, domain: string): boolean {
  return hostname === domain || hostname.endsWith(`.${domain}`)
}

/** Mail filters replace each link with one of their own, which contains the original and leads there after a check. */
const FILTERS: [domain: string, linkIn: (address: URL) => string | false | null | undefined][] = [
  ['safelinks.protection.outlook.com', ({ searchParams }) => searchParams.get('url')],
  ['www.google.com', ({ pathname, searchParams }) => pathname === '/url' && searchParams.get('q')],
  ['linkprotect.cudasvc.com', ({ searchParams }) => searchParams.get('a')],
  ['urldefense.proofpoint.com', ({ searchParams }) => fromDashes(searchParams.get('u') ?? '')],
  ['urldefense.com', ({ href }) => fromStars(href)],
]

/** A mail may pass through several filters, such as the sender's and the reader's. */
const MOST_FILTERS = 3

/** The original of a link that a mail filter has replaced. Any other link is returned as it is. */
export function withoutMailFilters(link: string, layers = MOST_FILTERS): string {
  const address = URL.parse(link)
  if (!address || layers === 0) return link
  try {
    const replaced = FILTERS.find(([domain]) => isOnDomain(address, domain))?.[1](address)
    return replaced ? withoutMailFilters(replaced, layers - 1) : link
  } catch {
    return link
  }
}

/** Turns "https-3A__zoom.us_j_1" back into "https://zoom.us/j/1". */
function fromDashes(text: string): string {
  return decodeURIComponent(text.replaceAll('-', '%').replaceAll('_', '/'))
}

const RUN_LENGTHS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'

/**
 * Turns ".../v3/__https://a.example/1*2__;JQ!!…" back into "https://a.example/1%2". The characters that were taken out follow in
 * Base64: "*" stands for the next of them, "**A" for the next two, "**B" for the next three.
 */
function fromStars(link: string): string | undefined {
  const [, starred, base64 = ''] = /^https:\/\/[^/]+\/v3\/__(.+?)__;([\w-]*)!/.exec(link) ?? []
  const characters = atob(base64.replaceAll('-', '+').replaceAll('_', '/'))
  let used = 0
  return starred?.replace(/\*(?:\*(.))?/g, (_, run?: string) => {
    const start = used
    used += run ? RUN_LENGTHS.indexOf(run) + 2 : 1
    return characters.slice(start, used)
  })
}
