// Settings, and the account.

import type { InterfaceLanguage } from '../interface-language.ts'

/** The contents of the settings file. A missing key means that the default applies. */
export type DesktopSettings = Record<string, unknown>

export interface DictationSettings {
  enabled: boolean
  language: string
  fixHotkey: string
  askHotkey: string
  toggleHotkey: string
  journal: boolean
  translateTarget: string
}

export interface WhoIsSpeakingSettings {
  enabled: boolean
  /** The user's own name in meetings. */
  selfName: string
  appleReminders: boolean
}

export interface RecordingConsentSettings {
  consentNotice: boolean
  consentEveryTime: boolean
  consentAcknowledged: boolean
  readScreen: boolean
  autoDetect: boolean
  calendarNudge: boolean
}

export interface AssistantSettings {
  defaultAgent: string
  agentTeam: boolean
  quotaPolicy: string
  personaTone: string
  addressAs: string
  personaNotes: string
  avatar: string
}

export interface UiLanguage {
  setting: InterfaceLanguage | 'auto'
  effective: InterfaceLanguage
}

/** The usage as the gateway reports it. */
export interface Usage {
  providers?: Record<string, { used?: number; limit?: number; unit?: string } | undefined>
}

export interface AccountResult {
  ok: boolean
  /** The change was refused because a meeting is being recorded, or because of other work that `reason` names. */
  busy?: boolean
  /** Why the change was refused or failed, if there is more to say. */
  reason?: string
  /** A newer attempt to sign in has replaced this one. */
  cancelled?: boolean
  /** The application is about to restart with the data of another account. */
  relaunching?: boolean
}

export type SignInPhase = 'browser' | 'settling' | 'done' | 'failed'

export type ExportResult = { ok: true; path: string } | { ok: false; error: string }

export interface SettingsRequests {
  'settings:get': () => DesktopSettings
  'settings:setDefaultLanguage': (language: string) => void
  'settings:setMeetingLanguagePromptSkipped': (skip: boolean) => void
  'settings:getDictation': () => DictationSettings
  'settings:setDictation': (patch: Partial<DictationSettings>) => DictationSettings
  'settings:getUiLanguage': () => UiLanguage
  'settings:setUiLanguage': (value: string) => UiLanguage
  'settings:getAssistant': () => AssistantSettings
  'settings:setAssistant': (patch: Partial<AssistantSettings>) => AssistantSettings
  'settings:getWhoIsSpeaking': () => WhoIsSpeakingSettings
  'settings:setWhoIsSpeaking': (patch: Partial<WhoIsSpeakingSettings>) => WhoIsSpeakingSettings
  'settings:getRecordingConsent': () => RecordingConsentSettings
  'settings:setRecordingConsent': (patch: Partial<RecordingConsentSettings>) => RecordingConsentSettings
  'settings:exportData': () => ExportResult
  'data:getErrorReports': () => boolean
  'data:setErrorReports': (on: boolean) => void
  'gateway:usage': () => Usage | null
  'gateway:openWeb': (pathOrUrl: string) => void
  'gateway:connect': (appId: string) => void
  'account:login': () => AccountResult
  'account:logout': () => AccountResult
  'account:delete': () => { ok: boolean; message?: string; relaunching?: true }
  'account:syncKeyStatus': () => { present: boolean; kid?: string }
  'account:takeSwitchNotice': () => string | null
}

export interface SettingsEvents {
  'account:phase': [phase: SignInPhase]
  /** A sentence about the work that must finish before the account can change. */
  'account:waits': [sentence: string]
  'avatar:changed': []
}
