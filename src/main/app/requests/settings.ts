import { desktop } from '../../../platform/desktop.ts'
import type { SettingsRequests, UiLanguage } from '../../../shared/contract/settings.ts'
import { flag, record, text } from '../../../shared/untrusted.ts'
import { getAssistantSettings, setAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { applyDictationSettings } from '../../dictation/dictation.ts'
import { exportUserData } from '../../foundation/export-data.ts'
import {
  getDictationSettings,
  getRecordingConsentSettings,
  getUiLanguage,
  getWhoIsSpeakingSettings,
  resolveUiLanguage,
  setDefaultLanguage,
  setMeetingLanguagePromptSkipped,
  setRecordingConsentSettings,
  setUiLanguage,
  setWhoIsSpeakingSettings,
} from '../../foundation/settings.ts'
import { getSettings } from '../../foundation/settings-file.ts'
import { applyScreenReading } from '../../recording/screen/screen-reader.ts'
import { translateStarterRoutines } from '../../tasks/schedules/starter-routines.ts'
import { pushToAll } from '../../windows/push.ts'
import type { HandlersOf } from './handlers.ts'

export const settingsHandlers: HandlersOf<SettingsRequests> = {
  'settings:get': getSettings,
  'settings:setDefaultLanguage': (language) => setDefaultLanguage(text(language)),
  'settings:setMeetingLanguagePromptSkipped': (skip) => setMeetingLanguagePromptSkipped(flag(skip)),
  'settings:getDictation': getDictationSettings,
  'settings:setDictation': (patch) => applyDictationSettings(record(patch)),
  'settings:getUiLanguage': uiLanguage,
  'settings:setUiLanguage': (language) => {
    setUiLanguage(text(language))
    pushToAll('settings:uiLanguageChanged', resolveUiLanguage())
    desktop.shortcuts.labelsChanged()
    translateStarterRoutines()
    return uiLanguage()
  },
  'settings:getAssistant': getAssistantSettings,
  'settings:setAssistant': (patch) => {
    const settings = setAssistantSettings(record(patch))
    if ('avatar' in record(patch)) pushToAll('avatar:changed')
    return settings
  },
  'settings:getWhoIsSpeaking': getWhoIsSpeakingSettings,
  'settings:setWhoIsSpeaking': (patch) => setWhoIsSpeakingSettings(record(patch)),
  'settings:getRecordingConsent': getRecordingConsentSettings,
  'settings:setRecordingConsent': (patch) => {
    const settings = setRecordingConsentSettings(record(patch))
    if ('readScreen' in record(patch)) void applyScreenReading(settings.readScreen)
    return settings
  },
  'settings:exportData': exportUserData,
}

function uiLanguage(): UiLanguage {
  return { setting: getUiLanguage(), effective: resolveUiLanguage() }
}
