// The pages of Google's Cloud console on which the user prepares a client of their own.

import { isGoogleService } from '../../shared/google-services.ts'
import { text } from '../../shared/untrusted.ts'
import { openExternalSafe } from '../foundation/network/links.ts'
import { clientProjectId } from './client-file.ts'
import { googleAddress, isGoogleLink } from './google-links.ts'
import { apiOf } from './service-scopes.ts'
import { getGoogleSetup } from './setup-progress.ts'

const CONSOLE = 'console.cloud.google.com'
export const CONSOLE_HOSTS = [CONSOLE, 'console.developers.google.com']

const PATHS: Record<string, string> = {
  project: '/projectcreate',
  consent: '/auth/overview',
  branding: '/auth/branding',
  publish: '/auth/audience',
  client: '/auth/clients/create',
  testers: '/auth/audience',
}

const ADDRESS = /^[^\s@]+@[^\s@]+$/

/**
 * Returns the link to the page for a step, or for a service that has to be turned on ("api:gmail"); null for anything else. With
 * an email address, the page opens for that Google account.
 */
export function consoleUrl(step: string, email = ''): string | null {
  const path = pathOf(step)
  if (!path) return null
  const query = new URLSearchParams()
  if (ADDRESS.test(email.trim())) query.set('authuser', email.trim())
  const project = step === 'project' ? null : clientProjectId()
  if (project) query.set('project', project)
  return googleAddress(CONSOLE, path) + (query.size > 0 ? `?${query}` : '')
}

function pathOf(step: string): string | null {
  const service = step.replace(/^api:/, '')
  if (service !== step) return isGoogleService(service) ? `/apis/library/${apiOf(service)}` : null
  return Object.hasOwn(PATHS, step) ? PATHS[step]! : null
}

/**
 * Opens the page for a step in the browser. Returns false when there is none.
 */
export function openConsole(step: string): boolean {
  const url = consoleUrl(step, text(getGoogleSetup().email))
  if (url) openExternalSafe(url)
  return url !== null
}

/**
 * Opens a link if it leads to Google's Cloud console. Returns false for all others.
 */
export function openConsoleUrl(url: string): boolean {
  const isConsole = isGoogleLink(url, CONSOLE_HOSTS)
  if (isConsole) openExternalSafe(url)
  return isConsole
}
