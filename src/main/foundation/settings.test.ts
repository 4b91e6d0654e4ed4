import { existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs'
import { afterEach, expect, test, vi } from 'vitest'
import {
  ASSISTANT_DEFAULTS,
  DICTATION_DEFAULTS,
  RECORDING_CONSENT_DEFAULTS,
  WHO_IS_SPEAKING_DEFAULTS,
} from '../../shared/defaults.ts'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from './data-folder.ts'
import * as settings from './settings.ts'

useFreshHome()

let locale = 'en-GB'
useBareDesktop({ application: { locale: () => locale } })
afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

const OF_MACHINE = 'desktop-settings.json'
const OWN = 'bot/settings.json'
const store = (settings: object) => writeData(OWN, settings)
const stored = (file = OWN) => JSON.parse(readData(file))

test('without a settings file every feature has its default, and reading writes nothing', () => {
  expect(settings.getDictationSettings()).toEqual(DICTATION_DEFAULTS)
  expect(settings.getWhoIsSpeakingSettings()).toEqual(WHO_IS_SPEAKING_DEFAULTS)
  expect(settings.getRecordingConsentSettings()).toEqual(RECORDING_CONSENT_DEFAULTS)
  expect(settings.getHeartbeatSettings()).toEqual(settings.HEARTBEAT_DEFAULTS)
  expect(settings.getDefaultLanguage()).toBeNull()
  expect(settings.takeAccountSwitchNotice()).toBeNull()
  expect([settings.getKnowledgeWiki(), settings.getCalendarSource(), settings.getFollowUpsSetting()]).toEqual(
    ['default', 'off', 'off'],
  )
  expect([settings.getNotesOffer(), settings.getErrorReports(), settings.getSemanticSearchEnabled()]).toEqual(
    [true, true, true],
  )
  expect(existsSync(dataPath())).toBe(false)
})

test('stored values that make no sense read as the default', () => {
  store({
    heartbeat: { intervalMin: 5, quietStart: null, quietEnd: 7, followUps: 'loud', followUpsMail: 1 },
    dictation: { language: 'ja', journal: 'no' },
    disabledSkills: ['wiki', 'gmail', 3],
    calendar: { source: 'outlook', googleCalendars: 'work' },
    defaultLanguage: ' ',
  })
  writeData(OF_MACHINE, { google: { proxy: 7 } })
  expect(settings.getHeartbeatSettings()).toEqual({
    ...settings.HEARTBEAT_DEFAULTS,
    intervalMin: 15,
    quietEnd: 7,
  })
  expect(settings.getDictationSettings()).toEqual({ ...DICTATION_DEFAULTS, language: 'ja' })
  expect(settings.getDisabledSkills()).toEqual(['gmail'])
  expect([settings.getCalendarSource(), settings.getGoogleCalendars()]).toEqual(['off', []])
  expect([settings.getDefaultLanguage(), settings.getGoogleProxy()]).toEqual([null, ''])
  expect(settings.setHeartbeatSettings({ intervalMin: 500 }).intervalMin).toBe(240)
})

test('a change keeps everything else in the file', () => {
  writeData(OF_MACHINE, { future: 1, google: { setup: { step: 2 } } })
  store({ future: 1, dictation: { language: 'ja', future: 2 } })
  settings.setGoogleProxy(' http://proxy:8080 ')
  expect(settings.setDictationSettings({ journal: false })).toEqual({
    ...DICTATION_DEFAULTS,
    language: 'ja',
    journal: false,
  })
  settings.setRecordingConsentSettings({ consentNotice: 'false' as never, readScreen: false })
  expect(stored(OF_MACHINE)).toEqual({
    future: 1,
    google: { setup: { step: 2 }, proxy: 'http://proxy:8080' },
  })
  expect(stored()).toEqual({
    future: 1,
    dictation: { ...DICTATION_DEFAULTS, language: 'ja', journal: false, future: 2 },
    readScreen: false,
  })
})

test('captures never go to a wiki that is gone or lies elsewhere', () => {
  mkdirSync(dataPath('wiki', 'work'), { recursive: true })
  mkdirSync(dataPath('memory'))
  const read = (wiki: string) => {
    settings.setKnowledgeWiki(wiki)
    return settings.getKnowledgeWiki()
  }
  expect(read(' work ')).toBe('work')
  expect(['gone', '', '..', '../memory', 'work/../../memory'].map(read)).toEqual(Array(5).fill('default'))
})

test('only a usable address counts as the Google proxy, and nobody else reads its password', () => {
  const read = (proxy: string) => {
    settings.setGoogleProxy(proxy)
    return settings.getGoogleProxy()
  }
  expect(read('socks5h://127.0.0.1:1080')).toBe('socks5h://127.0.0.1:1080')
  expect(statSync(dataPath('desktop-settings.json')).mode & 0o777).toBe(0o600)
  expect(read('proxy:8080')).toBe('http://proxy:8080')
  for (const proxy of ['ftp://x', 'http://a b', 'http://', 'a b'])
    expect(() => read(proxy)).toThrow('not the address')
  expect(settings.getGoogleProxy()).toBe('http://proxy:8080')
  expect(read('')).toBe('')
})

test('the interface follows the system unless the user chose a language', () => {
  locale = 'ZH-Hans-CN'
  expect(settings.resolveUiLanguage()).toBe('zh')
  settings.setUiLanguage('en')
  expect(settings.resolveUiLanguage()).toBe('en')
  settings.setUiLanguage('fr')
  expect(stored().uiLanguage).toBe('auto')
  locale = ''
  expect(settings.resolveUiLanguage()).toBe('en')
})

test('follow-ups look into the mail when everything allows it, or when the environment decides', () => {
  const refusals = [
    {},
    { heartbeat: { followUpsMail: true, enabled: false } },
    { heartbeat: { followUpsMail: false } },
    { heartbeat: { followUpsMail: true }, assistant: { ...ASSISTANT_DEFAULTS, agentTeam: false } },
  ]
  for (const refusal of refusals) {
    store(refusal)
    expect(settings.getFollowUpsMailSetting()).toBe(false)
    vi.stubEnv('OMBREL_FOLLOWUPS_MAIL', ' 1 ')
    expect(settings.getFollowUpsMailSetting()).toBe(true)
    vi.unstubAllEnvs()
  }
  store({ heartbeat: { followUpsMail: true } })
  vi.stubEnv('OMBREL_FOLLOWUPS_MAIL', 'yes')
  expect(settings.getFollowUpsMailSetting()).toBe(true)
  vi.stubEnv('OMBREL_FOLLOWUPS_MAIL', '0')
  expect(settings.getFollowUpsMailSetting()).toBe(false)
})

test('the notice about a change of account is shown once', () => {
  settings.setAccountSwitchNotice('Signed in as kim@b.co')
  expect(settings.takeAccountSwitchNotice()).toBe('Signed in as kim@b.co')
  expect(settings.takeAccountSwitchNotice()).toBeNull()
  expect(stored(OF_MACHINE)).toEqual({})
})

test('the time since which the user picks action items is set when it is first asked for', () => {
  const since = settings.actionPickSince()
  expect(Math.abs(since - Date.now())).toBeLessThan(5000)
  vi.spyOn(Date, 'now').mockReturnValue(1)
  expect(settings.actionPickSince()).toBe(since)
})

test('no skill or AI application is listed twice', () => {
  settings.setSkillEnabled('gmail', false)
  expect(settings.setSkillEnabled('gmail', false)).toEqual(['gmail'])
  expect(settings.setSkillEnabled('gmail', true)).toEqual([])
  settings.markAgentAutoWired('zed')
  settings.markAgentAutoWired('zed')
  expect(settings.getAutoWiredAgents()).toEqual(['zed'])
  settings.setAgentDisconnected('zed', true)
  settings.setAgentDisconnected('cline', false)
  expect(settings.getDisconnectedAgents()).toEqual(['zed'])
})

test('a choice of the user that cannot be stored is an error, but not what Ombrel stores for itself', () => {
  writeFileSync(dataPath(), 'a file in the place of the data folder')
  expect(() => settings.setNotesOffer(false)).toThrow("Couldn't save that")
  expect(() => settings.setDictationSettings({ enabled: false })).toThrow("Couldn't save that")
  settings.markAgentAutoWired('zed')
  settings.setAccountSwitchNotice('text')
  settings.setSpotlightVersion('1.0')
  expect(settings.actionPickSince()).toBeGreaterThan(0)
})
