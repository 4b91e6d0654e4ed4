// The settings.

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
}

export interface SettingsEvents {
  'settings:uiLanguageChanged': [InterfaceLanguage]
}
