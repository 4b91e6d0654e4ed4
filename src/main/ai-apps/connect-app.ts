// Connects an AI application to Ombrel's own tools, and disconnects it. What comes back are sentences for the user.

import { existsSync } from 'node:fs'
import type { WiringResult } from '../../shared/contract/agents.ts'
import type { Texts } from '../../shared/interface-language.ts'
import { fromHome, tilde } from '../foundation/home-paths.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { changeSettings, readSetting, resolveUiLanguage, tryChangeSettings } from '../foundation/settings.ts'
import { reasonForUser } from '../foundation/system-errors.ts'
import { tryOrLog } from '../foundation/try-or-log.ts'
import { serviceBinaryPath } from '../service/supervision/service-binary.ts'
import { removeSkillOf } from './agent-skill.ts'
import { wiringOf } from './app-state.ts'
import { findApp, type KnownApp } from './known-apps.ts'
import { inThread, ownEntryIn } from './settings-files/in-thread.ts'
import { isUsersOwn } from './settings-files/own-entry.ts'
import type { EditResult } from './settings-files/rewrite-file.ts'

/**
 * The failed results only, which have a reason and a path.
 */
type Failure = Extract<EditResult, { ok: false }>

const UNKNOWN = {
  en: "I don't know that app yet, so there is nothing for me to set up.",
  zh: '我还不认识这个应用，没有可设置的。',
}
const HELPER_MISSING = {
  en: "Ombrel's own helper isn't in place yet. Quit Ombrel, open it again, give it a minute, then try once more.",
  zh: 'Ombrel 自带的组件还没就位。退出 Ombrel 再打开，等一分钟后再试一次。',
}

/** The user may disconnect an application while it is still being connected. */
const TURN = 'the settings of other applications'

/**
 * An unknown name is refused at once, without waiting for a turn.
 */
export async function connectApp(name: string): Promise<WiringResult> {
  const app = findApp(name)
  return app ? inTurn(TURN, () => connect(app)) : refuse(UNKNOWN)
}

/**
 * Writes the entry, records that, and reads it back. Only when it has proved to work are the
 * things removed that it replaces: entries in former files and the skill.
 */
async function connect(app: KnownApp): Promise<WiringResult> {
  const paths = app.settings.map(fromHome)
  // The first settings file that exists gets the entry. If there is none, the first path is used,
  // so the order of app.settings matters and the list must not be empty.
  const file = paths.find((path) => existsSync(path)) ?? paths[0]!
  // Without the program, the application would get an entry that it can't start.
  if (!existsSync(serviceBinaryPath())) {
    console.error(`[agents] connect ${app.id}: nothing written, ${serviceBinaryPath()} is missing`)
    return refuse(HELPER_MISSING)
  }
  const result = await inThread('addOwnEntry', file, app.flavor)
  if (!result.ok) {
    console.error(`[agents] connect ${app.id} failed (${result.reason}): ${result.error}`)
    return refuse(whyNotChanged(app, result))
  }
  // The entry is in the file from here on, so it is recorded even if the check below fails.
  recordConnected(app)
  // wiringOf returns the best state among all settings files, so one working entry is enough.
  if ((await wiringOf(app)) !== 'ok') {
    console.error(
      `[agents] connect ${app.id}: entry written to ${file}, but it does not read back as startable`,
    )
    return refuse(HELPER_MISSING)
  }
  await clearFormerSettings(app)
  removeSkillOf(app.id, 'Ombrel is wired there over MCP')
  return withHint(result.changed ? CONNECTED[app.notices] : CONNECTED_BEFORE[app.notices], app)
}

export async function disconnectApp(name: string): Promise<WiringResult> {
  const app = findApp(name)
  return app ? inTurn(TURN, () => disconnect(app)) : refuse(UNKNOWN)
}

/**
 * Goes through all settings files, since an entry may be in any of them, and judges by what is
 * left in the end, not by whether each step succeeded.
 */
async function disconnect(app: KnownApp): Promise<WiringResult> {
  // This is stored first, so that no start connects the application again, whatever happens from here on.
  const wasDisconnected = readSetting('disconnectedAgents').includes(app.id)
  // If the mark can't be stored, nothing has been removed yet, and the application stays connected
  // as before.
  try {
    markDisconnected(app.id, true)
  } catch (error) {
    return { ok: false, error: reasonForUser(error, resolveUiLanguage()) }
  }
  const results = await Promise.all(
    app.settings.map((path) => inThread('removeOwnEntry', fromHome(path), app.flavor)),
  )
  const failures = results.filter((result) => !result.ok)
  for (const { path, reason, error } of failures) {
    console.error(`[agents] disconnect ${app.id}: ${path} failed (${reason}): ${error}`)
  }
  await clearFormerSettings(app)
  // A file that couldn't be changed only matters if an entry is still found in it. The results
  // have the order of the failures, so both share an index.
  const left = await Promise.all(failures.map(({ path }) => ownEntryIn(path, app.flavor)))
  const failure = failures.find((_, at) => left[at]!.isPresent)
  if (failure) {
    // The application still has its entry, so the new mark is taken back. One from before this
    // call stays.
    if (!wasDisconnected) markDisconnected(app.id, false)
    return refuse(whyNotChanged(app, failure))
  }
  removeSkillOf(app.id, 'the user disconnected that client')
  const hasChanged = results.some((result) => result.ok && result.changed)
  console.log(`[agents] ${app.id} disconnected${hasChanged ? '' : ' (no entry was present)'}`)
  return withHint(hasChanged ? DISCONNECTED[app.notices] : null, app)
}

/**
 * Adds the id to the list or takes it out. If it is already as wanted, nothing is saved, and an id
 * never gets in twice.
 */
function markDisconnected(id: string, isDisconnected: boolean): void {
  const known = readSetting('disconnectedAgents')
  if (known.includes(id) === isDisconnected) return
  const others = known.filter((other) => other !== id)
  changeSettings({ disconnectedAgents: isDisconnected ? [...others, id] : others })
}

/**
 * Nothing here takes an id out of this list again, not even disconnecting. A failure to save
 * doesn't stop the caller.
 */
export function neverConnectUnasked(id: string): void {
  const autoWiredAgents = readSetting('autoWiredAgents')
  if (!autoWiredAgents.includes(id)) tryChangeSettings({ autoWiredAgents: [...autoWiredAgents, id] })
}

/**
 * An application that was connected once is never connected again unasked, even if the user takes the entry out by
 * hand.
 */
function recordConnected({ id }: KnownApp): void {
  neverConnectUnasked(id)
  // The entry is already written, so a mark that can't be lifted is logged and doesn't turn the
  // connection into a failure.
  tryOrLog(`[agents] ${id} is connected, but still counts as disconnected`, () => markDisconnected(id, false))
}

/** Takes the entry out of files that the application never reads. */
export async function clearFormerSettings(app: KnownApp): Promise<void> {
  // A file that can't be cleared is logged and passed over. The application doesn't read it, so
  // the result for the user doesn't depend on it.
  for (const path of await formerEntries(app)) {
    const result = await inThread('retireFile', path, app.flavor)
    if (!result.ok) {
      console.warn(
        `[agents] ${app.id}: could not clear the old entry in ${path} (${result.reason}): ${result.error}`,
      )
      continue
    }
    const deleted = result.deleted ? ' (the file held nothing else and was removed)' : ''
    console.log(`[agents] ${app.id}: old entry cleared from ${path}${deleted}`)
  }
}

/** Returns the files that have an entry of Ombrel although the application never reads them. */
export async function formerEntries({ formerSettings = [], flavor }: KnownApp): Promise<string[]> {
  const paths = formerSettings.map(fromHome)
  const entries = await Promise.all(paths.map((path) => ownEntryIn(path, flavor)))
  // An entry that the user has made under the same name is left out here, and so it is never
  // cleared.
  return paths.filter((_, at) => entries[at]!.isPresent && !isUsersOwn(entries[at]!))
}

const refuse = (why: Texts): WiringResult => ({ ok: false, error: why[resolveUiLanguage()] })

/**
 * The key says when an application notices changed settings. Null means that the user needn't do
 * anything, so no hint is given.
 */
type Hints = Record<KnownApp['notices'], ((name: string) => Texts) | null>

const CONNECTED: Hints = {
  restart: (name) => ({
    en: `Quit ${name} completely and open it again — Ombrel will be there.`,
    zh: `把 ${name} 完全退出再打开，就能用上 Ombrel。`,
  }),
  session: (name) => ({
    en: `Ombrel will be there in your next ${name} session.`,
    zh: `下次开新的 ${name} 会话，就能用上 Ombrel。`,
  }),
  live: null,
}
/**
 * For a connection that found the entry already in place. Whoever asks again may be missing Ombrel
 * in the application, so these sentences say how to make it appear.
 */
const CONNECTED_BEFORE: Hints = {
  restart: (name) => ({
    en: `Already set up. If ${name} doesn't show Ombrel, quit it completely and open it again.`,
    zh: `已经设置好了。如果 ${name} 里看不到 Ombrel，把它完全退出再打开。`,
  }),
  session: (name) => ({
    en: `Already set up — Ombrel shows up when you start a new ${name} session.`,
    zh: `已经设置好了，开新的 ${name} 会话就能看到 Ombrel。`,
  }),
  live: null,
}
const DISCONNECTED: Hints = {
  restart: (name) => ({
    en: `Quit ${name} completely and open it again, and Ombrel will be gone from it.`,
    zh: `把 ${name} 完全退出再打开，里面就没有 Ombrel 了。`,
  }),
  session: (name) => ({
    en: `New ${name} sessions won't have Ombrel.`,
    zh: `新的 ${name} 会话里不再有 Ombrel。`,
  }),
  live: null,
}

/**
 * Disconnecting also passes null when no settings file had an entry, since the user would notice
 * no difference.
 */
function withHint(hint: Hints['restart'], { name }: KnownApp): WiringResult {
  return hint ? { ok: true, hint: hint(name)[resolveUiLanguage()] } : { ok: true }
}

/**
 * Turns the reason into a sentence with the path in its short form, such as ~/.cursor/mcp.json.
 * The technical error isn't part of it, as the callers write that to the log. The Record type
 * demands a text for each reason, so a new one can't be forgotten.
 */
function whyNotChanged({ name }: KnownApp, { reason, path }: Failure): Texts {
  const file = tilde(path)
  const reasons: Record<Failure['reason'], Texts> = {
    syntax: {
      en: `${name}'s settings file has a formatting slip somewhere, so I left it exactly as it was. Fix it in ${file}, then try again.`,
      zh: `${name} 的设置文件里有格式错误，所以我没有改动它。在 ${file} 里改好后再试。`,
    },
    shape: {
      en: `${name}'s settings file is laid out differently from what I expected, so I left it exactly as it was (${file}).`,
      zh: `${name} 的设置文件和我预想的不一样，所以我没有改动它（${file}）。`,
    },
    read: {
      en: `I couldn't open ${name}'s settings file (${file}). Check that it isn't locked, then try again.`,
      zh: `打不开 ${name} 的设置文件（${file}）。看看它是不是被锁定了，再试一次。`,
    },
    busy: {
      en: `${name} was saving its settings at the same moment. Give it a few seconds and try again.`,
      zh: `${name} 刚好也在保存设置。等几秒再试。`,
    },
    write: {
      en: `I couldn't save ${name}'s settings file (${file}). Check that it isn't locked or read-only, then try again.`,
      zh: `没能保存 ${name} 的设置文件（${file}）。看看它是不是被锁定或只读，再试一次。`,
    },
  }
  return reasons[reason]
}
