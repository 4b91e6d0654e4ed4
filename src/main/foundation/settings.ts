// Reads and changes the settings, which are listed in `settings-table.ts`. They are kept in two files: what belongs to a
// person lies with the other data of their account, and what holds for everybody on this machine at the top of the data
// folder.

import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { desktop } from '../../platform/desktop.ts'
import type { DesktopSettings } from '../../shared/contract/settings.ts'
import { type InterfaceLanguage, languageOfCode } from '../../shared/interface-language.ts'
import { isRecord, record, text, texts } from '../../shared/untrusted.ts'
import { dataPath } from './data-folder.ts'
import { FIELDS_OF_PERSON, OF_MACHINE, OF_PERSON, PRIVACY } from './settings-table.ts'
import { type StateFile, stateFile } from './state-file.ts'
import { tryOrLog } from './try-or-log.ts'

const SETTINGS = { ...OF_PERSON, ...OF_MACHINE }

type Setting = keyof typeof SETTINGS
type Value<Name extends Setting> = ReturnType<(typeof SETTINGS)[Name]>

/** In a group of settings, only the given fields change. */
type Change<Whole> = Whole extends unknown[] ? Whole : Whole extends object ? Partial<Whole> : Whole
type Changes = { [Name in Setting]?: Change<Value<Name>> }

export function readSetting<Name extends Setting>(name: Name): Value<Name> {
  return SETTINGS[name](storedSetting(name)) as Value<Name>
}

/** Each read parses a file, and few settings have fields in both. */
function storedSetting(name: string): unknown {
  if (Object.hasOwn(FIELDS_OF_PERSON, name)) return storedSettings()[name]
  return (Object.hasOwn(OF_PERSON, name) ? files.person : files.machine).read()[name]
}

/**
 * Stores what the user has chosen. Throws an error that the user may read when that fails. An undefined value removes what
 * is stored.
 */
export function changeSettings(changes: Changes): void {
  for (const file of Object.values(files)) {
    const own = settingsOf(file, changes)
    if (isEmpty(own)) continue
    file.change((stored) => put(own, stored))
    if (file === files.machine) copyMachineSettings()
  }
}

/** In a group of settings, only the given fields change. */
function put(changes: StoredSettings, settings: StoredSettings): void {
  for (const [name, value] of Object.entries(changes)) {
    settings[name] = isRecord(value) ? { ...record(settings[name]), ...value } : value
  }
}

const isEmpty = (settings: object) => Object.keys(settings).length === 0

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

/** Settings that could not be moved to their present file yet, for example because the disk is full. */
const notMovedYet: Record<'machine' | 'person', StoredSettings> = { machine: {}, person: {} }

const files = {
  machine: settingsIn(
    () => dataPath('desktop-settings.json'),
    (stored) => ({ ...notMovedYet.machine, ...stored }),
  ),
  person: settingsIn(
    () => dataPath('bot', PERSONAL_FILE),
    (stored) => ({ ...notMovedYet.person, ...stored }),
  ),
}

/**
 * The settings of the machine once more. An earlier version that is started again takes them for personal, moves them to an account, and
 * loses a part of them. It doesn't know this file.
 */
const machineCopy = settingsIn(() => dataPath('machine-settings.json'))

function copyMachineSettings(): void {
  tryOrLog("[settings] the copy isn't up to date", () => {
    const settings = ofMachineIn(files.machine)
    if (!isDeepStrictEqual(settings, machineCopy.read())) machineCopy.write(settings)
  })
}

/** The files are closed to other users of this machine, since the address of a proxy may contain a password. */
function settingsIn(path: () => string, check = (stored: StoredSettings) => stored): SettingsFile {
  return stateFile<StoredSettings>(path, check, 0o600)
}

/** Returns false while some settings can't be read. All in their file then have their defaults. */
export function settingsAreWhole(): boolean {
  return Object.values(files).every((file) => file.isWhole())
}

/** Returns the settings as they are stored. A missing key means its default. */
export function storedSettings(): DesktopSettings {
  const settings = settingsOf(files.machine, files.machine.read())
  put(settingsOf(files.person, files.person.read()), settings)
  return settings
}

/** Returns those of the settings that belong in the file. */
function settingsOf(file: SettingsFile, settings: StoredSettings): StoredSettings {
  const isForPerson = file === files.person
  const own: StoredSettings = {}
  for (const [name, value] of Object.entries(settings)) {
    const personal = FIELDS_OF_PERSON[name]
    if (personal && isRecord(value)) {
      const fields = Object.entries(value).filter(([field]) => personal.includes(field) === isForPerson)
      if (fields.length > 0) own[name] = Object.fromEntries(fields)
    } else if (personal || Object.hasOwn(OF_PERSON, name) === isForPerson) {
      own[name] = value
    }
  }
  return own
}

function ofMachineIn(file: SettingsFile): StoredSettings {
  const settings = Object.entries(settingsOf(files.machine, file.read()))
  return Object.fromEntries(settings.filter(([name]) => name in OF_MACHINE))
}

/** Removes settings that are now in the other file. */
function remove(moved: StoredSettings, settings: StoredSettings): void {
  for (const [name, value] of Object.entries(moved)) {
    const left = Object.entries(record(settings[name])).filter(([field]) => !(field in record(value)))
    if (FIELDS_OF_PERSON[name] && left.length > 0) settings[name] = Object.fromEntries(left)
    else delete settings[name]
  }
}

/**
 * Earlier versions kept all settings with the accounts, so that a log-out switched everything on again. Moves those of
 * the machine out of the given folders. The choices of its present user count, the latest first, and of other people's
 * only what they have switched off for their privacy.
 */
export function gatherSettings(ofUser: string[], ofOthers: string[]): void {
  const { machine } = files
  const accounts = [...ofUser, ...ofOthers].map((folder) => {
    const file = settingsIn(() => join(folder, PERSONAL_FILE))
    return { file, found: ofMachineIn(file) }
  })
  const news = accounts.filter(({ found }) => !isEmpty(found))
  const settings = machine.isWhole() ? ofMachineIn(machineCopy) : {}
  const known = machine.read()
  const isComplete = Object.keys(settings).every((name) => name in known)
  if (news.length === 0 && isComplete && isEmpty(notMovedYet.machine)) {
    // A damaged file also reads as empty.
    if (!isEmpty(known)) copyMachineSettings()
    return
  }

  for (const { found } of accounts.slice(0, ofUser.length).toReversed()) put(found, settings)
  put(known, settings)
  for (const { found } of news) {
    put(switchedOff(PRIVACY, found), settings)
    const disabledSkills = new Set([...texts(settings.disabledSkills), ...texts(found.disabledSkills)])
    if (disabledSkills.size > 0) settings.disabledSkills = [...disabledSkills]
  }
  notMovedYet.machine = settings
  machine.write(settings)
  notMovedYet.machine = {}
  copyMachineSettings()
  for (const { file, found } of news) {
    tryOrLog('[settings] the next start moves them again', () => {
      file.change((all) => {
        remove(found, all)
        // With their check-ins, the search of their mail was off, and those may be on for this machine.
        if (record(found.heartbeat).enabled === false) put({ heartbeat: { followUps: 'off' } }, all)
      })
    })
  }
}

/** Returns those of the given switches that are off. */
function switchedOff(switches: StoredSettings, settings: StoredSettings): StoredSettings {
  const off: StoredSettings = {}
  for (const [name, inner] of Object.entries(switches)) {
    const value = isRecord(inner) ? switchedOff(inner, record(settings[name])) : settings[name]
    if (value === false || (isRecord(value) && !isEmpty(value))) off[name] = value
  }
  return off
}

/**
 * The first versions kept everybody's settings in the file of the machine. Moves the personal ones to the account that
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
  if (folder === dataPath('bot')) notMovedYet.person = personal
  if (!isAppointed) machine.write(settings)

  if (!isEmpty(personal)) {
    const own = settingsIn(() => join(folder, PERSONAL_FILE))
    own.write({ ...personal, ...own.read() })
    machine.change((all) => remove(personal, all))
  }
  notMovedYet.person = {}
  return heir
}
