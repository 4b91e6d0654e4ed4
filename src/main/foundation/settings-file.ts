// Where the settings lie: those of the machine at the top of the data folder, where all accounts share them, and those of
// a person with the rest of what their account has here.

import { join } from 'node:path'
import type { DesktopSettings } from '../../shared/contract/settings.ts'
import { record, text } from '../../shared/untrusted.ts'
import { dataPath } from './data-folder.ts'
import { stateFile } from './state-file.ts'

/** Whose a setting is: what describes a person, or what they have agreed to, is never the next one's. */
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

  // The network, the models and the other applications here, and what the system allows Ombrel.
  google: 'machine',
  semanticSearch: 'machine',
  autoWiredAgents: 'machine',
  disconnectedAgents: 'machine',
  onboarded: 'machine',
  permissionsIdentity: 'machine',
  spotlightIndexedVersion: 'machine',
  /** Noted by earlier versions, for all accounts at once. */
  defaultRoutinesSeeded: 'machine',
  secretaryRoutinesSeeded: 'machine',
  /** When a version that lets the user pick first ran here: older meetings of all accounts go by the old rule. */
  actionPickSince: 'machine',
  /** Said by the one account's run to the next one's. */
  accountSwitchNotice: 'machine',
  /** The account to which all went that was shared before the accounts had settings of their own. */
  heir: 'machine',
} as const satisfies Record<string, 'account' | 'machine'>

export type Setting = keyof typeof OWNERS
export type Settings = Partial<Record<Setting, unknown>>

const isPersonal = (key: string) => OWNERS[key as Setting] === 'account'

const PERSONAL_FILE = 'settings.json'

/** The user's own that could not be moved to them yet, on a full disk for example. */
let notMovedYet: Settings = {}

// The address of a proxy may hold a password.
const files = {
  machine: settingsIn(() => dataPath('desktop-settings.json')),
  account: settingsIn(
    () => dataPath('bot', PERSONAL_FILE),
    (stored) => ({ ...notMovedYet, ...stored }),
  ),
}

function settingsIn(path: () => string, check = (stored: Settings) => stored) {
  return stateFile<Settings>(path, check, 0o600)
}

/** All settings as they stand; a missing key means its default. */
export function getSettings(): DesktopSettings {
  return { ...parted(files.machine.read()).ofMachine, ...files.account.read() }
}

export function getSetting(key: Setting): unknown {
  return files[OWNERS[key]].read()[key]
}

/** What the user chose: a failed write is an error with a sentence for them. An undefined value removes its key. */
export function choose(changes: Settings): void {
  const { ofMachine, personal } = parted(changes)
  if (Object.keys(ofMachine).length > 0) files.machine.change((all) => Object.assign(all, ofMachine))
  if (Object.keys(personal).length > 0) files.account.change((all) => Object.assign(all, personal))
}

/** What Ombrel notes for itself: a failed write must not stop the work that it belongs to. */
export function note(changes: Settings): void {
  try {
    choose(changes)
  } catch {
    // The store has logged it.
  }
}

/** Changes some keys of a record in the settings; an undefined value removes its key. */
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
 * Earlier versions kept everybody's settings in the file of the machine. What is personal there goes to the account that
 * used them, and to nobody else: whose they are is written down first, so that no crash on the way changes it. `appoint`
 * says that once, `folderOf` where an account keeps its own. Answers the heir.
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
  // Before anything is written: a disk that takes nothing leaves the user what they have chosen.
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
