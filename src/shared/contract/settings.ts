// The settings.

import type {
  ASSISTANT_DEFAULTS,
  DICTATION_DEFAULTS,
  RECORDING_CONSENT_DEFAULTS,
  WHO_IS_SPEAKING_DEFAULTS,
} from '../defaults.ts'
import type { InterfaceLanguage } from '../interface-language.ts'

/** The contents of the settings file. A missing key means that the default applies. */
export type DesktopSettings = Record<string, unknown>

/**
 * This type and the three below are derived from the default values, so a setting added there
 * becomes part of the type, of the patch and of the answer.
 */
export type DictationSettings = typeof DICTATION_DEFAULTS
export type WhoIsSpeakingSettings = typeof WHO_IS_SPEAKING_DEFAULTS
export type RecordingConsentSettings = typeof RECORDING_CONSENT_DEFAULTS
export type AssistantSettings = typeof ASSISTANT_DEFAULTS

export interface UiLanguage {
  /**
   * What was chosen; 'auto' names no language itself.
   */
  setting: InterfaceLanguage | 'auto'
  /**
   * The language in use, which is never 'auto', so texts can be picked by it directly.
   */
  effective: InterfaceLanguage
}

/**
 * `path` can be read only after `ok` has been checked.
 */
export type ExportResult = { ok: true; path: string } | { ok: false; error: string }

/**
 * Where a setter takes a patch, the caller may send just the changed keys and gets the whole group
 * back.
 */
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

/**
 * Carries a language and never 'auto', unlike `UiLanguage.setting`.
 */
export interface SettingsEvents {
  'settings:uiLanguageChanged': [InterfaceLanguage]
}
