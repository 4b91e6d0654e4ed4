// The services whose links in a calendar event lead to its call.

const SERVICES: [name: string, host: RegExp][] = [
  ['Zoom', /zoom\.us/i],
  ['Meet', /meet\.google\.com/i],
  ['Teams', /teams\.microsoft\.com|teams\.live\.com/i],
  ['Webex', /webex\.com/i],
]

export function callService(link: string): string | null {
  return SERVICES.find(([, host]) => host.test(link))?.[0] ?? null
}
