import { existsSync, statSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import {
  DICTATION_DEFAULTS,
  RECORDING_CONSENT_DEFAULTS,
  WHO_IS_SPEAKING_DEFAULTS,
} from '../../shared/defaults.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from './data-folder.ts'
import {
  changeSettings,
  readSetting,
  resolveUiLanguage,
  storedSettings,
  tryChangeSettings,
} from './settings.ts'

useFreshHome()

let locale = 'en-GB'
useBareDesktop({ application: { locale: () => locale } })

const OF_MACHINE = 'desktop-settings.json'
const OWN = 'bot/settings.json'
const stored = (file = OWN) => JSON.parse(readData(file))

const HEARTBEAT = {
  enabled: true,
  intervalMin: 30,
  quietStart: 23,
  quietEnd: 8,
  followUps: 'off',
  followUpsMail: true,
  approvals: true,
}

test('without a settings file every setting has its default, and reading writes nothing', () => {
  expect(readSetting('dictation')).toEqual(DICTATION_DEFAULTS)
  expect(readSetting('whoIsSpeaking')).toEqual(WHO_IS_SPEAKING_DEFAULTS)
  expect(readSetting('heartbeat')).toEqual(HEARTBEAT)
  expect(readSetting('calendar')).toEqual({ source: 'off', googleCalendars: [] })
  expect(readSetting('semanticSearch')).toEqual({ enabled: true })
  expect([readSetting('defaultLanguage'), readSetting('uiLanguage')]).toEqual([null, 'auto'])
  expect([readSetting('notesOffer'), readSetting('errorReports'), readSetting('onboarded')]).toEqual([
    true,
    true,
    false,
  ])
  expect(existsSync(dataPath())).toBe(false)
})

test('stored values that make no sense read as the default', () => {
  const consent = { consentNotice: 'false', consentEveryTime: 'true', consentAcknowledged: 1, autoDetect: 0 }
  writeData(OWN, { ...consent, calendar: { source: 'outlook', googleCalendars: 'work' } })
  writeData(OF_MACHINE, {
    ...consent,
    heartbeat: { intervalMin: 5, quietStart: null, quietEnd: 7, followUps: 'loud', followUpsMail: 1 },
    dictation: { language: 'ja', journal: 'no' },
    whoIsSpeaking: 'me',
    disabledSkills: ['wiki', 'gmail', 3],
    defaultLanguage: ' ',
    uiLanguage: 'fr',
  })
  for (const name of ['consentNotice', 'consentEveryTime', 'consentAcknowledged', 'autoDetect'] as const) {
    expect(readSetting(name)).toBe(RECORDING_CONSENT_DEFAULTS[name])
  }
  expect(readSetting('heartbeat')).toEqual({ ...HEARTBEAT, intervalMin: 15, quietEnd: 7 })
  expect(readSetting('dictation')).toEqual({ ...DICTATION_DEFAULTS, language: 'ja' })
  expect(readSetting('whoIsSpeaking')).toEqual(WHO_IS_SPEAKING_DEFAULTS)
  expect(readSetting('disabledSkills')).toEqual(['gmail'])
  expect(readSetting('calendar')).toEqual({ source: 'off', googleCalendars: [] })
  expect([readSetting('defaultLanguage'), readSetting('uiLanguage')]).toEqual([null, 'auto'])
})

test('a change keeps everything else, and each setting gets into the file that it belongs to', () => {
  writeData(OF_MACHINE, {
    future: 1,
    shareSenderName: 'Kim',
    google: { setup: { step: 2 } },
    dictation: { language: 'ja', future: 3 },
    disabledSkills: ['gmail'],
  })
  writeData(OWN, { future: 2, calendar: { source: 'apple' } })
  changeSettings({
    google: { proxy: 'http://me:secret@proxy' },
    dictation: { journal: false },
    disabledSkills: ['crm'],
    calendar: { googleCalendars: ['work'] },
    whoIsSpeaking: { enabled: false, selfName: 'Maya' },
  })
  const ofMachine = {
    future: 1,
    google: { setup: { step: 2 }, proxy: 'http://me:secret@proxy' },
    dictation: { language: 'ja', future: 3, journal: false },
    disabledSkills: ['crm'],
  }
  const calendar = { source: 'apple', googleCalendars: ['work'] }
  expect(stored(OF_MACHINE)).toEqual({
    ...ofMachine,
    shareSenderName: 'Kim',
    whoIsSpeaking: { enabled: false },
  })
  expect(stored()).toEqual({ future: 2, calendar, whoIsSpeaking: { selfName: 'Maya' } })
  // The name in the file of the machine may be somebody else's.
  expect(storedSettings()).toEqual({
    ...ofMachine,
    calendar,
    whoIsSpeaking: { enabled: false, selfName: 'Maya' },
  })
  changeSettings({ disabledSkills: undefined, calendar: undefined, whoIsSpeaking: undefined })
  expect([Object.keys(stored()), Object.keys(stored(OF_MACHINE))]).toEqual([
    ['future'],
    ['future', 'shareSenderName', 'google', 'dictation'],
  ])
  for (const file of [OWN, OF_MACHINE]) expect(statSync(dataPath(file)).mode & 0o777).toBe(0o600)
})

test('the interface follows the system unless the user has chosen a language', () => {
  locale = 'ZH-Hans-CN'
  expect(resolveUiLanguage()).toBe('zh')
  changeSettings({ uiLanguage: 'en' })
  expect(resolveUiLanguage()).toBe('en')
  changeSettings({ uiLanguage: 'auto' })
  locale = ''
  expect(resolveUiLanguage()).toBe('en')
})

test('a choice of the user that cannot be stored is an error, but not what Ombrel stores for itself', () => {
  writeFileSync(dataPath(), 'a file in the place of the data folder')
  expect(() => changeSettings({ notesOffer: false })).toThrow("Couldn't save that")
  expect(() => changeSettings({ semanticSearch: { enabled: false } })).toThrow("Couldn't save that")
  tryChangeSettings({ spotlightIndexedVersion: '1.0' })
})
