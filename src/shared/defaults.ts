// The default settings that the core and the pages must agree on.

import type {
  AssistantSettings,
  DictationSettings,
  RecordingConsentSettings,
  WhoIsSpeakingSettings,
} from './contract/settings.ts'

export const WHO_IS_SPEAKING_DEFAULTS: WhoIsSpeakingSettings = {
  enabled: true,
  selfName: '',
  appleReminders: true,
}

export const RECORDING_CONSENT_DEFAULTS: RecordingConsentSettings = {
  consentNotice: true,
  consentEveryTime: false,
  consentAcknowledged: false,
  readScreen: true,
  autoDetect: true,
  calendarNudge: true,
}

export const DICTATION_DEFAULTS: DictationSettings = {
  enabled: true,
  language: 'mixed',
  fixHotkey: 'fn',
  askHotkey: 'right_option',
  toggleHotkey: 'control',
  journal: true,
  translateTarget: 'auto',
}

export const ASSISTANT_DEFAULTS: AssistantSettings = {
  defaultAgent: 'auto',
  agentTeam: true,
  quotaPolicy: 'switch',
  personaTone: 'casual',
  addressAs: '',
  personaNotes: '',
  avatar: 'dicebear:openPeeps:a3-openPeeps-2',
}
