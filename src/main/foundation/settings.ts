// The user's settings. Each has a getter, which returns the default when nothing valid is stored.

import { statSync } from 'node:fs'
import { desktop } from '../../platform/desktop.ts'
import type { CalendarSource } from '../../shared/contract/calendar.ts'
import type { HeartbeatSettings } from '../../shared/contract/heartbeat.ts'
import type {
  DictationSettings,
  RecordingConsentSettings,
  UiLanguage,
  WhoIsSpeakingSettings,
} from '../../shared/contract/settings.ts'
import {
  DICTATION_DEFAULTS,
  RECORDING_CONSENT_DEFAULTS,
  resolveRecordingConsentSettings,
  WHO_IS_SPEAKING_DEFAULTS,
} from '../../shared/defaults.ts'
import {
  type InterfaceLanguage,
  isInterfaceLanguage,
  languageOfCode,
} from '../../shared/interface-language.ts'
import { COMMON_WIKI, isWikiName } from '../../shared/knowledge/page-place.ts'
import { isLinkedCalendar } from '../../shared/linked-calendars.ts'
import { knownFields, record, text, texts } from '../../shared/untrusted.ts'
import { dataPath } from './data-folder.ts'
import {
  changeGroup,
  getSetting,
  getSettings,
  type Setting,
  saveSettings,
  trySaveSettings,
} from './settings-file.ts'

/** Returns a group of settings with all its fields. A field that is missing or invalid has its default. */
function readGroup<Fields extends object>(group: Setting, defaults: Fields): Fields {
  return { ...defaults, ...knownFields(defaults, getSetting(group)) }
}

function patchGroup<Fields extends object>(group: Setting, defaults: Fields, patch: Partial<Fields>): Fields {
  const merged = { ...readGroup(group, defaults), ...knownFields(defaults, patch) }
  changeGroup(group, merged)
  return merged
}

// Languages

export function getUiLanguage(): UiLanguage['setting'] {
  const uiLanguage = getSetting('uiLanguage')
  return isInterfaceLanguage(uiLanguage) ? uiLanguage : 'auto'
}

export function setUiLanguage(language: string): void {
  saveSettings({ uiLanguage: isInterfaceLanguage(language) ? language : 'auto' })
}

/** Returns the language of the interface: "auto" follows the system. */
export function resolveUiLanguage(): InterfaceLanguage {
  const setting = getUiLanguage()
  if (setting !== 'auto') return setting
  return languageOfCode(desktop.application.locale())
}

/** Returns the language that meetings are usually held in; null until the user has chosen one. */
export function getDefaultLanguage(): string | null {
  const defaultLanguage = getSetting('defaultLanguage')
  return typeof defaultLanguage === 'string' && defaultLanguage.trim() ? defaultLanguage : null
}

/** The language for a meeting whose language nobody has chosen. */
export function usualMeetingLanguage(): string {
  return getDefaultLanguage() ?? resolveUiLanguage()
}

export function setDefaultLanguage(language: string): void {
  saveSettings({ defaultLanguage: language })
}

export function setMeetingLanguagePromptSkipped(skip: boolean): void {
  saveSettings({ meetingLanguagePromptSkipped: skip })
}

// Recording and dictation

export function getRecordingConsentSettings(): RecordingConsentSettings {
  return resolveRecordingConsentSettings(getSettings())
}

export function setRecordingConsentSettings(
  patch: Partial<RecordingConsentSettings>,
): RecordingConsentSettings {
  saveSettings(knownFields(RECORDING_CONSENT_DEFAULTS, patch))
  return getRecordingConsentSettings()
}

export function getDictationSettings(): DictationSettings {
  return readGroup('dictation', DICTATION_DEFAULTS)
}

export function setDictationSettings(patch: Partial<DictationSettings>): DictationSettings {
  return patchGroup('dictation', DICTATION_DEFAULTS, patch)
}

export function getWhoIsSpeakingSettings(): WhoIsSpeakingSettings {
  return readGroup('whoIsSpeaking', WHO_IS_SPEAKING_DEFAULTS)
}

export function setWhoIsSpeakingSettings(patch: Partial<WhoIsSpeakingSettings>): WhoIsSpeakingSettings {
  return patchGroup('whoIsSpeaking', WHO_IS_SPEAKING_DEFAULTS, patch)
}

/** Returns the user's own name in meetings; an empty text while it is unknown. */
export function getSelfName(): string {
  return getWhoIsSpeakingSettings().selfName.trim()
}

// Calendars and Google

export function getCalendarSource(): CalendarSource {
  const { source } = record(getSetting('calendar'))
  return isLinkedCalendar(source) ? source : 'off'
}

export function setCalendarSource(source: CalendarSource): void {
  changeGroup('calendar', { source })
}

/** Returns the ids of the Google calendars whose events are used. None means only the main calendar. */
export function getGoogleCalendars(): string[] {
  return texts(record(getSetting('calendar')).googleCalendars)
}

export function setGoogleCalendars(ids: string[]): void {
  changeGroup('calendar', { googleCalendars: ids })
}

/** Returns the proxy for requests to Google; an empty text when none or an unusable one is set. */
export function getGoogleProxy(): string {
  const proxy = text(record(getSetting('google')).proxy).trim()
  return PROXY.test(proxy) ? proxy : ''
}

const PROXY = /^(?:https?|socks5h?):\/\/\S+$/

/** Throws an error if the address can't be used. Without "http://" before it, that is what is meant. */
export function setGoogleProxy(typed: string): void {
  const address = typed.trim().slice(0, 200)
  const proxy = !address || address.includes('://') ? address : `http://${address}`
  if (proxy && !PROXY.test(proxy)) throw new Error('This is not the address of a proxy.')
  changeGroup('google', { proxy })
}

// Knowledge and sharing

/** Returns the wiki to which new pages from captures go. */
export function getKnowledgeWiki(): string {
  const wiki = text(getSetting('knowledgeWiki')).trim()
  return isWikiName(wiki) && isFolder(dataPath('wiki', wiki)) ? wiki : COMMON_WIKI
}

export function setKnowledgeWiki(wiki: string): void {
  saveSettings({ knowledgeWiki: wiki })
}

function isFolder(path: string): boolean {
  return statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false
}

export function getSemanticSearchEnabled(): boolean {
  return record(getSetting('semanticSearch')).enabled !== false
}

export function setSemanticSearchEnabled(enabled: boolean): void {
  saveSettings({ semanticSearch: { enabled } })
}

/** Returns whether Ombrel offers to send the notes of a meeting to the people who were invited. */
export function getNotesOffer(): boolean {
  return getSetting('notesOffer') !== false
}

export function setNotesOffer(on: boolean): void {
  saveSettings({ notesOffer: on })
}

export function getShareSenderName(): string {
  return text(getSetting('shareSenderName')).trim()
}

export function setShareSenderName(name: string): void {
  saveSettings({ shareSenderName: name.trim().slice(0, 80) })
}

// The assistant's heartbeat: what it does unasked

export const HEARTBEAT_DEFAULTS: HeartbeatSettings = {
  enabled: true,
  intervalMin: 30,
  quietStart: 23,
  quietEnd: 8,
  followUps: 'off',
  followUpsMail: false,
}

export function getHeartbeatSettings(): HeartbeatSettings {
  const settings = readGroup('heartbeat', HEARTBEAT_DEFAULTS)
  return {
    ...settings,
    intervalMin: Math.min(240, Math.max(15, settings.intervalMin)),
    followUps: ['shadow', 'live'].includes(settings.followUps) ? settings.followUps : 'off',
  }
}

export function setHeartbeatSettings(patch: Record<string, unknown>): HeartbeatSettings {
  changeGroup('heartbeat', patch)
  return getHeartbeatSettings()
}

/** Whether Ombrel may say nothing unasked in this hour, from 0 to 23. With equal hours there is no quiet time. */
export function isQuietHour(hour: number): boolean {
  const { quietStart, quietEnd } = getHeartbeatSettings()
  if (quietStart > quietEnd) return hour >= quietStart || hour < quietEnd
  return hour >= quietStart && hour < quietEnd
}

export function getFollowUpsSetting(): HeartbeatSettings['followUps'] {
  const { enabled, followUps } = getHeartbeatSettings()
  return enabled ? followUps : 'off'
}

/** Returns whether follow-ups may look into the user's mail. They do that only if the user has set it. */
export function getFollowUpsMailSetting(): boolean {
  const forced = process.env.OMBREL_FOLLOWUPS_MAIL?.trim()
  if (forced === '0' || forced === '1') return forced === '1'
  const { enabled, followUpsMail } = getHeartbeatSettings()
  const { agentTeam } = record(getSetting('assistant'))
  return enabled && followUpsMail && agentTeam !== false
}

/**
 * Returns whether the assistant may prepare actions while nobody is there, for the user to approve later. No screen has
 * this setting.
 */
export function getApprovalsSetting(): boolean {
  const { enabled, approvals } = record(getSetting('heartbeat'))
  return enabled !== false && approvals !== false
}

// Skills and AI applications

// Meetings, the wiki and document conversion need these skills, so they are never disabled.
const CORE_SKILLS = new Set(['note-taker', 'wiki', 'markitdown'])

export function getDisabledSkills(): string[] {
  return texts(getSetting('disabledSkills')).filter((id) => !CORE_SKILLS.has(id))
}

export function setSkillEnabled(id: string, enabled: boolean): string[] {
  const disabled = listed(getDisabledSkills(), id, !enabled)
  saveSettings({ disabledSkills: disabled })
  return disabled
}

/** Returns the AI applications that Ombrel doesn't connect by itself: it has done so once, or the user has left them out. */
export function getAutoWiredAgents(): string[] {
  return texts(getSetting('autoWiredAgents'))
}

export function markAgentAutoWired(id: string): void {
  const wired = getAutoWiredAgents()
  if (!wired.includes(id)) trySaveSettings({ autoWiredAgents: [...wired, id] })
}

/** Returns the AI applications that the user has disconnected. Ombrel must not connect them again by itself. */
export function getDisconnectedAgents(): string[] {
  return texts(getSetting('disconnectedAgents'))
}

export function setAgentDisconnected(id: string, disconnected: boolean): void {
  const agents = getDisconnectedAgents()
  if (agents.includes(id) !== disconnected)
    saveSettings({ disconnectedAgents: listed(agents, id, disconnected) })
}

function listed(ids: string[], id: string, isIn: boolean): string[] {
  const others = ids.filter((other) => other !== id)
  return isIn ? [...others, id] : others
}

// The application itself

export function getErrorReports(): boolean {
  return getSetting('errorReports') !== false
}

export function setErrorReports(on: boolean): void {
  saveSettings({ errorReports: on })
}

export function getOnboarded(): boolean {
  return getSetting('onboarded') === true
}

export function setOnboarded(): void {
  saveSettings({ onboarded: true })
}

/** Returns which starter routines have already been set up by earlier versions, which recorded it here. */
export function earlierSeedings(): { defaultRoutines: boolean; secretaryRoutines: boolean } {
  return {
    defaultRoutines: getSetting('defaultRoutinesSeeded') === true,
    secretaryRoutines: getSetting('secretaryRoutinesSeeded') === true,
  }
}

/** Returns the version of Ombrel that Spotlight was last asked to index. */
export function getSpotlightVersion(): unknown {
  return getSetting('spotlightIndexedVersion')
}

export function setSpotlightVersion(version: string): void {
  trySaveSettings({ spotlightIndexedVersion: version })
}

/** Returns the name of the application whose permissions for recording were last checked. */
export function getPermissionsIdentity(): string | undefined {
  const permissionsIdentity = getSetting('permissionsIdentity')
  return typeof permissionsIdentity === 'string' ? permissionsIdentity : undefined
}

export function setPermissionsIdentity(id: string): void {
  trySaveSettings({ permissionsIdentity: id })
}

/** The name for an account that has none yet. All windows of this run share it, even when it can't be stored. */
let newStorage = ''

/**
 * Returns the name under which pages keep this account's texts in the browser's storage. The account that used the
 * storage before there were such names has an empty one.
 */
export function getPageStorage(): string {
  const known = getSetting('pageStorage')
  if (typeof known === 'string') return known
  newStorage ||= crypto.randomUUID()
  trySaveSettings({ pageStorage: newStorage })
  return newStorage
}

/** Kept here too, since the notice may be about a full disk. */
let latestNotice: string | null = null

/** Stores a text that a page shows after the restart for a change of account. */
export function setAccountSwitchNotice(notice: string | null): void {
  latestNotice = notice
  trySaveSettings({ accountSwitchNotice: notice || undefined })
}

export function takeAccountSwitchNotice(): string | null {
  const notice = latestNotice ?? text(getSetting('accountSwitchNotice'))
  if (notice) setAccountSwitchNotice(null)
  return notice || null
}

/**
 * Returns since when the user picks which action items become to-dos: the moment when this function was first called.
 */
export function actionPickSince(): number {
  const since = getSetting('actionPickSince')
  if (typeof since === 'number' && since > 0) return since
  const now = Date.now()
  trySaveSettings({ actionPickSince: now })
  return now
}
