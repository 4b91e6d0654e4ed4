/*
 * Answers the requests to read and change settings. A change is cleaned of unknown or wrongly
 * typed values, stored, and then applied to what depends on it, such as open windows or screen
 * reading. Several handlers read the value back for their answer, so the page learns what is in
 * effect and not what it sent.
 */
import { desktop } from '../../../platform/desktop.ts'
import type {
  RecordingConsentSettings,
  SettingsRequests,
  UiLanguage,
} from '../../../shared/contract/settings.ts'
import { RECORDING_CONSENT_DEFAULTS, WHO_IS_SPEAKING_DEFAULTS } from '../../../shared/defaults.ts'
import { isInterfaceLanguage } from '../../../shared/interface-language.ts'
import { flag, knownFields, record, text } from '../../../shared/untrusted.ts'
import { getAssistantSettings, setAssistantSettings } from '../../assistant/persona/assistant-settings.ts'
import { applyDictationSettings } from '../../dictation/dictation.ts'
import { changeSettings, readSetting, resolveUiLanguage, storedSettings } from '../../foundation/settings.ts'
import { applyScreenReading } from '../../recording/screen/screen-reader.ts'
import { translateStarterRoutines } from '../../tasks/schedules/starter-routines.ts'
import { pushToAll } from '../../windows/push.ts'
import { exportUserData } from '../export-data.ts'
import type { HandlersOf } from './handlers.ts'

export const settingsHandlers: HandlersOf<SettingsRequests> = {
  'settings:get': storedSettings,
  'settings:setDefaultLanguage': (language) => changeSettings({ defaultLanguage: text(language) }),
  'settings:setMeetingLanguagePromptSkipped': (skip) =>
    changeSettings({ meetingLanguagePromptSkipped: flag(skip) }),
  'settings:getDictation': () => readSetting('dictation'),
  'settings:setDictation': (patch) => applyDictationSettings(record(patch)),
  'settings:getUiLanguage': uiLanguage,
  'settings:setUiLanguage': (language) => {
    // Storing comes first because the steps below work from the stored value. Anything that is not
    // an interface language is stored as 'auto'.
    changeSettings({ uiLanguage: isInterfaceLanguage(language) ? language : 'auto' })
    pushToAll('settings:uiLanguageChanged', resolveUiLanguage())
    desktop.shortcuts.labelsChanged()
    translateStarterRoutines()
    return uiLanguage()
  },
  'settings:getAssistant': getAssistantSettings,
  'settings:setAssistant': (patch) => {
    const settings = setAssistantSettings(record(patch))
    // Sent after storing, so windows hear nothing of a picture that couldn't be saved.
    if ('avatar' in record(patch)) pushToAll('avatar:changed')
    return settings
  },
  'settings:getWhoIsSpeaking': () => readSetting('whoIsSpeaking'),
  'settings:setWhoIsSpeaking': (patch) => {
    changeSettings({ whoIsSpeaking: knownFields(WHO_IS_SPEAKING_DEFAULTS, patch) })
    return readSetting('whoIsSpeaking')
  },
  'settings:getRecordingConsent': consentSettings,
  'settings:setRecordingConsent': (patch) => {
    changeSettings(knownFields(RECORDING_CONSENT_DEFAULTS, patch))
    // Applies the stored value, not the sent one: a `readScreen` of the wrong type was dropped
    // above and changes nothing. `void` means that the answer doesn't wait for screen reading to
    // start or stop.
    if ('readScreen' in record(patch)) void applyScreenReading(readSetting('readScreen'))
    return consentSettings()
  },
  'settings:exportData': exportUserData,
}

function consentSettings(): RecordingConsentSettings {
  // Stored values go over the defaults, so a field that isn't stored shows its default.
  // `knownFields` also keeps the other settings out of the answer.
  return { ...RECORDING_CONSENT_DEFAULTS, ...knownFields(RECORDING_CONSENT_DEFAULTS, storedSettings()) }
}

function uiLanguage(): UiLanguage {
  return { setting: readSetting('uiLanguage'), effective: resolveUiLanguage() }
}
