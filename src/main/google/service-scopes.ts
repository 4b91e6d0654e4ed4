// What Ombrel asks Google for, service by service.

import { GOOGLE_SERVICES, type GoogleService } from '../../shared/google-services.ts'
import { clientSource } from './client-file.ts'

interface Access {
  /** The name of the service in Google's library of interfaces. */
  api: string
  /** What is asked for with the user's own client. */
  own: string[]
  /** What is asked for with Ombrel's client, for which Google permits less. */
  bundled: string[]
}

const ACCESS: Record<GoogleService, Access> = {
  gmail: {
    api: 'gmail.googleapis.com',
    own: ['gmail.readonly', 'gmail.compose', 'gmail.send'],
    bundled: [],
  },
  calendar: {
    api: 'calendar-json.googleapis.com',
    own: ['calendar'],
    bundled: ['calendar.readonly', 'calendar.events'],
  },
  drive: { api: 'drive.googleapis.com', own: ['drive.readonly', 'drive.file'], bundled: ['drive.file'] },
  docs: { api: 'docs.googleapis.com', own: ['documents'], bundled: ['drive.file'] },
  sheets: { api: 'sheets.googleapis.com', own: ['spreadsheets'], bundled: ['drive.file'] },
}

const ALL = Object.keys(GOOGLE_SERVICES) as GoogleService[]
/** The services that can be used with Ombrel's client. */
export const BUNDLED_SERVICES = ALL.filter((service) => ACCESS[service].bundled.length > 0)

export function apiOf(service: GoogleService): string {
  return ACCESS[service].api
}

/** Returns the known services of a list in their fixed order, or all when there are none. */
export function normaliseServices(wanted: unknown): GoogleService[] {
  const known = Array.isArray(wanted) ? ALL.filter((service) => wanted.includes(service)) : []
  return known.length > 0 ? known : ALL
}

/** Returns the services that can be used with the client, or all that it permits when none of the list is. */
export function servicesForClient(services: GoogleService[], source = clientSource()): GoogleService[] {
  if (source !== 'bundled') return services
  const possible = services.filter((service) => BUNDLED_SERVICES.includes(service))
  return possible.length > 0 ? possible : BUNDLED_SERVICES
}

/** Returns the scopes that a sign-in with the client asks for. */
export function scopesFor(services: GoogleService[], source = clientSource()): string[] {
  const names = services.flatMap((service) => {
    const { own, bundled } = ACCESS[service]
    return source === 'bundled' && bundled.length > 0 ? bundled : own
  })
  const scopes = ['userinfo.email', ...names].map((name) => `https://www.googleapis.com/auth/${name}`)
  return [...new Set(scopes)]
}
