// The set-up of Google Workspace, which the user does in the chat. A file says that it is going on, so that it survives a restart. How
// far the user has come is remembered separately, and stays when they leave the set-up.

import { rmSync } from 'node:fs'
import type { GoogleSetupPage, GoogleSetupSnapshot } from '../../../shared/contract/google.ts'
import type { GoogleService } from '../../../shared/google-services.ts'
import { flag, onlyText, texts, trimmed } from '../../../shared/untrusted.ts'
import { dataPath } from '../../foundation/data-folder.ts'
import { SITE_URL } from '../../foundation/network/addresses.ts'
import { resolveUiLanguage } from '../../foundation/settings.ts'
import { stateFile } from '../../foundation/state-file.ts'
import { pushToAll } from '../../windows/push.ts'
import { useOwnClient } from '../client-choice.ts'
import { clientWaits, ownClientChosen } from '../client-file.ts'
import { lastChecks, verifyServices } from '../service-checks.ts'
import { normaliseServices, servicesForClient } from '../service-scopes.ts'
import { getGoogleSetup, setGoogleSetup } from '../setup-progress.ts'
import { cancelLogin, loginState } from '../sign-in.ts'
import { workspaceStatus } from '../workspace-status.ts'
import { isWatchingDownloads, stopDownloadsWatch } from './downloads-watch.ts'

const setupPath = () => dataPath('bot', 'setup.json')
const file = stateFile(setupPath, (stored) => stored)

export function inSetup(): boolean {
  return file.read().mode === 'google'
}

/** Begins the set-up, or goes on with it. */
export function beginSetup(): void {
  if (!inSetup()) file.write({ mode: 'google', startedAt: Date.now(), lang: resolveUiLanguage() })
  setupChanged()
}

/** Ends the set-up. What is connected stays connected, and a sign-in that is open in the browser goes on. */
export function endSetup(): void {
  stopDownloadsWatch()
  if (loginState().state !== 'waiting') forgetTries()
  rmSync(setupPath(), { force: true })
  setupChanged()
}

/** Forgets a sign-in that has failed, and the simple way to sign in if the user has only looked at it. */
function forgetTries(): void {
  cancelLogin()
  if (!clientWaits() || ownClientChosen()) return
  useOwnClient()
  setGoogleSetup({ services: workspaceStatus().services })
}

export function setupChanged(): void {
  pushToAll('google:setupChanged')
}

/** Returns the services that the user wants to connect, as far as their way of signing in permits them. */
export function chosenServices(): GoogleService[] {
  return servicesForClient(normaliseServices(getGoogleSetup().services))
}

export function setSetupServices(services: unknown): void {
  setGoogleSetup({ services: servicesForClient(normaliseServices(services)) })
  setupChanged()
}

export function setSetupEmail(email: string): void {
  setGoogleSetup({ email: trimmed(email) || undefined })
  setupChanged()
}

/** Checks the services, and returns those that don't work. */
export async function checkServices(services = chosenServices()): Promise<GoogleService[]> {
  const checks = await verifyServices(services)
  setupChanged()
  return services.filter((service) => checks[service]?.state !== 'ok')
}

/** Returns everything that the panel shows. It asks every two seconds, so this only reads small files. */
export function setupSnapshot(): GoogleSetupSnapshot {
  const { project, consent, opened, email } = getGoogleSetup()
  const status = workspaceStatus()
  return {
    active: inSetup(),
    lang: resolveUiLanguage(),
    email: onlyText(email) ?? status.email,
    services: chosenServices(),
    progress: { project: flag(project), consent: flag(consent), opened: texts(opened) as GoogleSetupPage[] },
    status,
    login: loginState(),
    watching: isWatchingDownloads(),
    site: SITE_URL,
    checks: lastChecks(),
  }
}
