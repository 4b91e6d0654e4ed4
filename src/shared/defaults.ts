// The groups of settings that pages can change, with their defaults.

export const WHO_IS_SPEAKING_DEFAULTS = {
  enabled: true,
  /** The user's own name in meetings. */
  selfName: '',
  appleReminders: true,
}

export const RECORDING_CONSENT_DEFAULTS = {
  consentNotice: true,
  consentEveryTime: false,
  consentAcknowledged: false,
  readScreen: true,
  autoDetect: true,
  calendarNudge: true,
}

export const DICTATION_DEFAULTS = {
  enabled: true,
  language: 'mixed',
  fixHotkey: 'fn',
  askHotkey: 'right_option',
  toggleHotkey: 'control',
  journal: true,
  translateTarget: 'auto',
}

export const ASSISTANT_DEFAULTS = {
  defaultAgent: 'auto',
  agentTeam: true,
  quotaPolicy: 'switch',
  personaTone: 'casual',
  addressAs: '',
  personaNotes: '',
  avatar: 'dicebear:openPeeps:a3-openPeeps-2',
}
