// Reads and changes the settings, which are listed in `settings-table.ts`. They are kept in two files: what belongs to a
// person lies with the other data of their account, and what belongs to the machine at the top of the data folder.

import { join } from 'node:path'
import { desktop } from '../../platform/desktop.ts'
import type { DesktopSettings } from '../../shared/contract/settings.ts'
import { type InterfaceLanguage, languageOfCode } from '../../shared/interface-language.ts'
import { isRecord, record, text } from '../../shared/untrusted.ts'
import { dataPath } from './data-folder.ts'
import { OF_MACHINE, OF_PERSON } from './settings-table.ts'
import { type StateFile, stateFile } from './state-file.ts'

const SETTINGS = { ...OF_PERSON, ...OF_MACHINE }

type Setting = keyof typeof SETTINGS
type Value<Name extends Setting> = ReturnType<(typeof SETTINGS)[Name]>

/** In a group of settings, only the given fields change. */
type Change<Whole> = Whole extends unknown[] ? Whole : Whole extends object ? Partial<Whole> : Whole
type Changes = { [Name in Setting]?: Change<Value<Name>> }

export function readSetting<Name extends Setting>(name: Name): Value<Name> {
  return SETTINGS[name](fileOf(name).read()[name]) as Value<Name>
}

/**
 * Stores what the user has chosen. Throws an error that the user may read when that fails. An undefined value removes what
 * is stored.
 */
export function changeSettings(changes: Changes): void {
  for (const file of Object.values(files)) {
    const own = Object.entries(settingsOf(file, changes))
    if (own.length === 0) continue
    file.change((stored) => {
      for (const [name, value] of own) {
        stored[name] = isRecord(value) ? { ...record(stored[name]), ...value } : value
      }
    })
  }
}

/** Stores what Ombrel records for itself. A failure must not stop the work that it belongs to, so it is ignored. */
export function tryChangeSettings(changes: Changes): void {
  try {
    changeSettings(changes)
  } catch {
    // Already logged by `writeFileAtomicSync`.
  }
}

/** Returns the language of Ombrel's texts. It is that of the system until the user has chosen one. */
export function resolveUiLanguage(): InterfaceLanguage {
  const setting = readSetting('uiLanguage')
  return setting === 'auto' ? languageOfCode(desktop.application.locale()) : setting
}

/** What the files contain. They may have settings of a later version, which are kept. */
export type StoredSettings = Record<string, unknown>

type SettingsFile = StateFile<StoredSettings>

const PERSONAL_FILE = 'settings.json'

/** Personal settings that could not be moved to the account's own file yet, for example because the disk is full. */
let notMovedYet: StoredSettings = {}

const files = {
  machine: settingsIn(() => dataPath('desktop-settings.json')),
  person: settingsIn(
    () => dataPath('bot', PERSONAL_FILE),
    (stored) => ({ ...notMovedYet, ...stored }),
  ),
}

/** The files are closed to other users of this machine, since the address of a proxy may contain a password. */
function settingsIn(path: () => string, check = (stored: StoredSettings) => stored): SettingsFile {
  return stateFile<StoredSettings>(path, check, 0o600)
}

function fileOf(name: string): SettingsFile {
  return Object.hasOwn(OF_PERSON, name) ? files.person : files.machine
}

/** Returns false while some settings can't be read. All in their file then have their defaults. */
export function settingsAreWhole(): boolean {
  return Object.values(files).every((file) => file.isWhole())
}

/** Returns the settings as they are stored. A missing key means its default. */
export function storedSettings(): DesktopSettings {
  return { ...settingsOf(files.machine, files.machine.read()), ...files.person.read() }
}

/** Returns those of the settings that belong in the file. */
function settingsOf(file: SettingsFile, settings: StoredSettings): StoredSettings {
  return Object.fromEntries(Object.entries(settings).filter(([name]) => fileOf(name) === file))
}

/**
 * Earlier versions kept everybody's settings in the file of the machine. Moves the personal ones to the account that
 * used them, its heir, and to nobody else. The heir is stored first, so that a crash in between can't change who it is.
 * `appoint` chooses the heir, once, and `folderOf` names the folder in which an account keeps its settings. Returns the
 * heir.
 */
export function handOverSettings(
  appoint: (shared: StoredSettings) => StoredSettings & { heir: string },
  folderOf: (heir: string) => string,
): string {
  const { machine } = files
  const shared = machine.read()
  const isAppointed = text(shared.heir) !== ''
  const settings = { ...shared, ...(!isAppointed && appoint(shared)) }
  const heir = text(settings.heir)
  const personal = settingsOf(files.person, settings)
  const folder = folderOf(heir)
  // Set before anything is written, so that the user keeps their settings even when the disk is full.
  if (folder === dataPath('bot')) notMovedYet = personal
  if (!isAppointed) machine.write(settings)

  if (Object.keys(personal).length > 0) {
    const own = settingsIn(() => join(folder, PERSONAL_FILE))
    own.write({ ...personal, ...own.read() })
    machine.change((all) => {
      for (const name of Object.keys(personal)) delete all[name]
    })
  }
  notMovedYet = {}
  return heir
}
