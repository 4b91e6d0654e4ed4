import { existsSync } from 'node:fs'
import type { WiredApp } from '../../shared/contract/ai-apps.ts'
import { fromHome } from '../foundation/home-paths.ts'
import { getDisconnectedAgents, resolveUiLanguage } from '../foundation/settings.ts'
import { KNOWN_APPS, type KnownApp } from './known-apps.ts'
import { type EntryState, isUsersOwn, ownEntryState, readOwnEntry } from './own-entry.ts'

/** Whether other applications may learn of the local service before the user wants that. It may only stand in for the real one. */
export const mayChangeAppsUnasked = () => !process.env.OMBREL_LEAVE_APPS

/** Reads the settings of each application, since the user may change them at any time. */
export function listApps(): WiredApp[] {
  const disconnected = getDisconnectedAgents()
  return KNOWN_APPS.map((app) => {
    const state = wiringOf(app)
    const installed = state !== 'none' || app.marks.some((mark) => existsSync(fromHome(mark)))
    const isDisconnected = state !== 'ok' && disconnected.includes(app.id)
    return {
      id: app.id,
      name: app.name,
      description: app.description[resolveUiLanguage()],
      download: app.download,
      recommended: Boolean(app.isRecommended),
      installed,
      connected: state === 'ok',
      stale: state === 'stale',
      disconnected: isDisconnected,
      mayConnectUnasked:
        installed && state !== 'ok' && !isDisconnected && mayChangeAppsUnasked() && !hasUsersOwn(app),
    }
  })
}

export function wiringOf({ settings, flavor }: KnownApp): EntryState {
  const states = settings.map((path) => ownEntryState(fromHome(path), flavor))
  return (['ok', 'stale'] as const).find((state) => states.includes(state)) ?? 'none'
}

/** Whether the user has given the name of Ombrel's entry to something else, which is left alone. */
export function hasUsersOwn({ settings, flavor }: KnownApp): boolean {
  return settings.some((path) => isUsersOwn(readOwnEntry(fromHome(path), flavor)))
}
