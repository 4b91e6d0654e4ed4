import type { CalendarSource } from '../../src/shared/contract/calendar.ts'
import type { GoogleStatus } from '../../src/shared/contract/google.ts'
import type { GoogleService } from '../../src/shared/google-services.ts'
import type { ToolEntry } from '../tools/catalogue.ts'

/** A tile in the sidebar: a connected service, with the names of all tools that it brings. */
export interface ConnectedApp {
  key: string
  name: string
  logo?: string
  names: string[]
}

interface Connected {
  /** The providers whose credential the vault has. */
  providers: string[]
  google: Pick<GoogleStatus, 'signedIn' | 'services' | 'refused'> | null
  /** The calendar that the user has linked in Meetings. */
  calendar: CalendarSource | null
}

export function connectedApps(
  tools: readonly ToolEntry[],
  { providers, google, calendar }: Connected,
): ConnectedApp[] {
  // The applications of macOS need no credential.
  const local = calendar === 'apple' ? ['apple-calendar', 'apple-reminders'] : ['apple-reminders']
  const connected = [...providers, ...local]
  const apps = new Map<string, ConnectedApp>()
  for (const { name, logo, vaultProvider } of tools) {
    if (!vaultProvider || !connected.includes(vaultProvider)) continue
    const key = vaultProvider.startsWith('apple-') ? 'apple' : vaultProvider
    const app = apps.get(key)
    if (!app) apps.set(key, { key, name, logo, names: [name] })
    else if (!app.names.includes(name)) app.names.push(name)
  }
  const services = google?.signedIn ? google.services.filter((one) => !google.refused.includes(one)) : []
  if (services.length) apps.set('google', googleApp(tools, services))
  return [...apps.values()]
}

function googleApp(tools: readonly ToolEntry[], services: GoogleService[]): ConnectedApp {
  const all = tools.filter((tool) => tool.service)
  const names = all.filter((tool) => services.includes(tool.service!)).map((tool) => tool.name)
  return { key: 'google', name: names[0]!, logo: all[0]?.logo, names }
}
