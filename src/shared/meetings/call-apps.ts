// The applications and services in which people hold calls: how Ombrel notices a call, what it calls the application, and where it
// finds the text on the screen.

import { isOnDomain } from '../link-hosts.ts'

export interface CallApp {
  /** As the offer to record a call names it, and the title of the recording. */
  name: string
  /** As it stands in a list, and on a button. */
  shortName?: string
  /** The programs by which a call is noticed. */
  signs?: string[]
  /** Whether these programs run only during a call. The others may also be open while nobody talks. */
  isOnlyInCalls?: boolean
  /** The domains of the links to its calls. */
  domains?: string[]
  /** The identifiers that macOS uses for it, and names for versions with other identifiers. */
  ids?: string[]
  /** A word in the titles of its call windows, if it has other windows too. */
  callWindow?: string
}

/** They are asked for the addresses of their tabs in this order. */
export const BROWSERS = [
  { program: 'Google Chrome', name: 'Chrome', id: 'com.google.Chrome' },
  { program: 'Brave Browser', name: 'Brave', id: 'com.brave.Browser' },
  { program: 'Microsoft Edge', name: 'Edge', id: 'com.microsoft.edgemac' },
  { program: 'Arc', name: 'Arc', id: 'company.thebrowser.Browser' },
  { program: 'Safari', name: 'Safari', id: 'com.apple.Safari' },
]

/** Of several calls that begin at once, the first in this order is offered. */
export const CALL_APPS: readonly CallApp[] = [
  {
    name: 'Lark',
    signs: ['Lark Helper (Iron)'],
    isOnlyInCalls: true,
    ids: ['com.larksuite.larkApp', 'Lark'],
  },
  {
    name: 'Feishu',
    signs: ['Feishu Helper (Iron)'],
    isOnlyInCalls: true,
    ids: ['com.bytedance.macos.feishu', 'Feishu', '飞书'],
  },
  {
    name: 'Zoom',
    signs: ['aomhost', 'CptHost'],
    isOnlyInCalls: true,
    domains: ['zoom.us'],
    ids: ['us.zoom.xos'],
  },
  {
    name: 'Microsoft Teams',
    shortName: 'Teams',
    // Earlier versions of Teams run the second.
    signs: ['MSTeams', 'Microsoft Teams'],
    domains: ['teams.microsoft.com', 'teams.live.com'],
    ids: ['com.microsoft.teams2', 'com.microsoft.teams'],
  },
  { name: 'FaceTime', signs: ['FaceTime'] },
  { name: 'Webex', domains: ['webex.com'], ids: ['com.cisco.webexmeetingsapp', 'Webex'] },
  { name: '腾讯会议', ids: ['com.tencent.meeting', 'TencentMeeting', '腾讯会议'] },
  {
    name: 'Google Meet',
    shortName: 'Meet',
    signs: BROWSERS.map(({ program }) => program),
    isOnlyInCalls: true,
    domains: ['meet.google.com'],
    ids: BROWSERS.map(({ id }) => id),
    callWindow: 'Meet',
  },
  { name: 'Slack', ids: ['com.tinyspeck.slackmacgap'], callWindow: 'Huddle' },
]

const shortNameOf = ({ name, shortName = name }: CallApp) => shortName

/** The application for the call that a link leads to; undefined if it leads to no call. */
export function appOfCall(link: string): CallApp | undefined {
  const address = URL.parse(link)
  return address
    ? CALL_APPS.find(({ domains = [] }) => domains.some((domain) => isOnDomain(address, domain)))
    : undefined
}

/** The service of the call that a link leads to, in short; null if it leads to no call. */
export function callService(link: string): string | null {
  const app = appOfCall(link)
  return app ? shortNameOf(app) : null
}

/** The short name of the application that macOS knows by this identifier. */
export function appDisplayName(id: string): string {
  const browser = BROWSERS.find((one) => one.id === id)
  if (browser) return browser.name
  const app = CALL_APPS.find(({ ids = [] }) => ids.includes(id))
  return app ? shortNameOf(app) : id.slice(id.lastIndexOf('.') + 1)
}
