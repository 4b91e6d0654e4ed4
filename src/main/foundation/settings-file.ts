// Stores the settings in two files: those of the machine at the top of the data folder, where all accounts share them,
// and those of a person with the other data of their account.

import { join } from 'node:path'
import type { DesktopSettings, RecordingConsentSettings } from '../../shared/contract/settings.ts'
import { record, text } from '../../shared/untrusted.ts'
import { dataPath } from './data-folder.ts'
import { stateFile } from './state-file.ts'

/**
 * Whether a setting belongs to an account or to the machine. What describes a person, or what they have agreed to, must
 * not apply to the next account.
 */
const OWNERS = {
  uiLanguage: 'account',
  defaultLanguage: 'account',
  meetingLanguagePromptSkipped: 'account',
  consentNotice: 'account',
  consentEveryTime: 'account',
  consentAcknowledged: 'account',
  readScreen: 'account',
  autoDetect: 'account',
  calendarNudge: 'account',
  dictation: 'account',
  whoIsSpeaking: 'account',
  calendar: 'account',
  knowledgeWiki: 'account',
  notesOffer: 'account',
  shareSenderName: 'account',
  heartbeat: 'account',
  assistant: 'account',
  disabledSkills: 'account',
  errorReports: 'account',
  pageStorage: 'account',

  // The settings below are about the network, the models and other applications on this machine, and the permissions
  // that the system has given to Ombrel.
  google: 'machine',
  semanticSearch: 'machine',
  autoWiredAgents: 'machine',
  disconnectedAgents: 'machine',
  onboarded: 'machine',
  permissionsIdentity: 'machine',
  spotlightIndexedVersion: 'machine',
  /** Earlier versions recorded these two for all accounts at once. */
  defaultRoutinesSeeded: 'machine',
  secretaryRoutinesSeeded: 'machine',
  /**
   * When the first version ran here that lets the user pick which action items become to-dos. For older meetings of all
   * accounts, the old rule still holds.
   */
  actionPickSince: 'machine',
  /** A message that is stored before the restart for a change of account, and shown after it. */
  accountSwitchNotice: 'machine',
  /** The account that got the shared settings when accounts first got settings of their own. */
  heir: 'machine',
} as const satisfies Record<string, 'account' | 'machine'> & Record<keyof RecordingConsentSettings, 'account'>

export type Setting = keyof typeof OWNERS
export type Settings = Partial<Record<Setting, unknown>>

const isPersonal = (key: string) => OWNERS[key as Setting] === 'account'

const PERSONAL_FILE = 'settings.json'

/** Personal settings that could not be moved to the account's own file yet, for example because the disk is full. */
let notMovedYet: Settings = {}

const files = {
  machine: settingsIn(() => dataPath('desktop-settings.json')),
  account: settingsIn(
    () => dataPath('bot', PERSONAL_FILE),
    (stored) => ({ ...notMovedYet, ...stored }),
  ),
}

/** The files are closed to other users of this machine, since the address of a proxy may contain a password. */
function settingsIn(path: () => string, check = (stored: Settings) => stored) {
  return stateFile<Settings>(path, check, 0o600)
}

/** Returns all stored settings. A missing key means its default. */
export function getSettings(): DesktopSettings {
  return { ...parted(files.machine.read()).ofMachine, ...files.account.read() }
}

export function getSetting(key: Setting): unknown {
  return files[OWNERS[key]].read()[key]
}

/**
 * Stores what the user has chosen. Throws an error that the user may read when that fails. An undefined value removes
 * its key.
 */
export function saveSettings(changes: Settings): void {
  const { ofMachine, personal } = parted(changes)
  if (Object.keys(ofMachine).length > 0) files.machine.change((all) => Object.assign(all, ofMachine))
  if (Object.keys(personal).length > 0) files.account.change((all) => Object.assign(all, personal))
}

/** Stores what Ombrel records for itself. A failure must not stop the work that it belongs to, so it is ignored. */
export function trySaveSettings(changes: Settings): void {
  try {
    saveSettings(changes)
  } catch {
    // Already logged by `writeFileAtomicSync`.
  }
}

/** Changes some keys of a group of settings. An undefined value removes its key. */
export function changeGroup(group: Setting, changes: object): void {
  files[OWNERS[group]].change((settings) => {
    settings[group] = { ...record(settings[group]), ...changes }
  })
}

function parted(settings: Settings): { ofMachine: Settings; personal: Settings } {
  const entries = Object.entries(settings)
  return {
    ofMachine: Object.fromEntries(entries.filter(([key]) => !isPersonal(key))),
    personal: Object.fromEntries(entries.filter(([key]) => isPersonal(key))),
  }
}

/**
 * Earlier versions kept everybody's settings in the file of the machine. Moves the personal ones to the account that
 * used them, its heir, and to nobody else. The heir is stored first, so that a crash in between can't change who it is.
 * `appoint` chooses the heir, once, and `folderOf` names the folder in which an account keeps its settings. Returns the
 * heir.
 */
export function handOverSettings(
  appoint: (shared: Settings) => Settings & { heir: string },
  folderOf: (heir: string) => string,
): string {
  const { machine } = files
  const shared = machine.read()
  const isAppointed = text(shared.heir) !== ''
  const settings = { ...shared, ...(!isAppointed && appoint(shared)) }
  const heir = text(settings.heir)
  const { personal } = parted(settings)
  const folder = folderOf(heir)
  // Set before anything is written, so that the user keeps their settings even when the disk is full.
  if (folder === dataPath('bot')) notMovedYet = personal
  if (!isAppointed) machine.write(settings)

  if (Object.keys(personal).length > 0) {
    const own = settingsIn(() => join(folder, PERSONAL_FILE))
    own.write({ ...personal, ...own.read() })
    machine.change((all) => {
      for (const key of Object.keys(personal)) delete all[key as Setting]
    })
  }
  notMovedYet = {}
  return heir
}
