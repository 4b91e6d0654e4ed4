import { existsSync } from 'node:fs'
import type { WiredApp } from '../../shared/contract/agents.ts'
import { fromHome } from '../foundation/home-paths.ts'
import { readSetting, resolveUiLanguage } from '../foundation/settings.ts'
import { KNOWN_APPS, type KnownApp } from './known-apps.ts'
import { ownEntryIn } from './settings-files/in-thread.ts'
import { type EntryState, isUsersOwn, type OwnEntry, stateOfEntry } from './settings-files/own-entry.ts'

/**
 * Whether Ombrel may connect other applications before the user asks for it. Developers can forbid that, since their
 * local service may not be the installed one.
 */
export const mayChangeAppsUnasked = () => !process.env.OMBREL_LEAVE_APPS

/** Looks at the settings of each application, since the user may change them at any time. */
export function listApps(): Promise<WiredApp[]> {
  return Promise.all(KNOWN_APPS.map(stateOfApp))
}

async function stateOfApp(app: KnownApp): Promise<WiredApp> {
  const [state, isTaken] = [await wiringOf(app), await hasUsersOwn(app)]
  const installed = state !== 'none' || app.marks.some((mark) => existsSync(fromHome(mark)))
  const isDisconnected = state !== 'ok' && readSetting('disconnectedAgents').includes(app.id)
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
    mayConnectUnasked: installed && state !== 'ok' && !isDisconnected && mayChangeAppsUnasked() && !isTaken,
  }
}

/** Returns the best state of Ombrel's entry in any of the application's settings files. */
export async function wiringOf(app: KnownApp): Promise<EntryState> {
  const states = (await entriesOf(app)).map(stateOfEntry)
  return (['ok', 'stale'] as const).find((state) => states.includes(state)) ?? 'none'
}

/** Whether the user has given the name of Ombrel's entry to something else, which is left alone. */
export async function hasUsersOwn(app: KnownApp): Promise<boolean> {
  return (await entriesOf(app)).some(isUsersOwn)
}

function entriesOf({ settings, flavor }: KnownApp): Promise<OwnEntry[]> {
  return Promise.all(settings.map((path) => ownEntryIn(fromHome(path), flavor)))
}
