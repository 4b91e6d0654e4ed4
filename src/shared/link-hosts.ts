// Where a link leads. Whoever sends it can write any name anywhere in it: only its parsed host counts.

/** Whether an address is on a domain or on one below it. */
export function isOnDomain({ hostname }: URL, domain: string): boolean {
  return hostname === domain || hostname.endsWith(`.${domain}`)
}

/** Mail filters that replace each link by one of theirs, which holds the first and leads to it after a check. */
const FILTERS: [domain: string, linkIn: (address: URL) => string | false | null | undefined][] = [
  ['safelinks.protection.outlook.com', ({ searchParams }) => searchParams.get('url')],
  ['www.google.com', ({ pathname, searchParams }) => pathname === '/url' && searchParams.get('q')],
  ['linkprotect.cudasvc.com', ({ searchParams }) => searchParams.get('a')],
  ['urldefense.proofpoint.com', ({ searchParams }) => fromDashes(searchParams.get('u') ?? '')],
  ['urldefense.com', ({ href }) => fromStars(href)],
]

/** Mail may pass through the filters of its sender and its reader. */
const MOST_FILTERS = 3

/** The link that a mail filter replaced; any other as it is. */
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

/** "https-3A__zoom.us_j_1" was "https://zoom.us/j/1". */
function fromDashes(text: string): string {
  return decodeURIComponent(text.replaceAll('-', '%').replaceAll('_', '/'))
}

const RUN_LENGTHS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_'

/**
 * ".../v3/__https://a.example/1*2__;JQ!!…" was "https://a.example/1%2": each star stands for the next of the characters
 * that follow in Base64, "**A" for the next two, "**B" for three.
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
