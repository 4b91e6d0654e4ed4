/*
 * Checks how assistant settings are split between the machine's settings and the account's persona
 * file. Each test starts with both groups in the machine's settings and no persona file. The first
 * read or change therefore decides what becomes of the old persona.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { beforeEach, expect, test } from 'vitest'
import { ASSISTANT_DEFAULTS } from '../../shared/defaults.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { getSettings, saveSettings } from '../foundation/settings.ts'
import { getAssistantSettings, setAssistantSettings } from './persona.ts'

useFreshHome()

const ofMachine = { defaultAgent: 'codex', agentTeam: false, quotaPolicy: 'ask' }
const ofAccount = { personaTone: 'sassy', addressAs: 'Captain' }

beforeEach(() => {
  saveSettings({ assistant: { ...ofMachine, ...ofAccount } })
})

test('the persona of earlier versions moves to the account that worked here', () => {
  // A folder named like a date marks the account as established, so it inherits the old persona.
  mkdirSync(dataPath('data', 'note-taking', '2026-10-09'), { recursive: true })
  const settings = { ...ASSISTANT_DEFAULTS, ...ofMachine, ...ofAccount }
  expect(getAssistantSettings()).toEqual(settings)
  // The first read has written persona.json, so this one takes the other path and must agree.
  expect(getAssistantSettings()).toEqual(settings)
  expect(JSON.parse(readFileSync(dataPath('bot', 'persona.json'), 'utf8'))).toEqual(ofAccount)
  expect(getSettings()).toEqual({ assistant: ofMachine })
})

test('a new account starts with the default persona and keeps it', () => {
  mkdirSync(dataPath('memory'), { recursive: true })
  writeFileSync(dataPath('memory', 'PROFILE.md'), '')
  expect(getAssistantSettings()).toEqual({ ...ASSISTANT_DEFAULTS, ...ofMachine })
  // This page would mark the account as established, but persona.json exists by now, so that is no
  // longer asked.
  writeFileSync(dataPath('memory', 'kim.md'), '')
  expect(getAssistantSettings().personaTone).toBe(ASSISTANT_DEFAULTS.personaTone)
})

test('a change goes where it belongs', () => {
  const changed = setAssistantSettings({ avatar: 'image', quotaPolicy: 'wait' })
  expect(changed).toEqual({ ...ASSISTANT_DEFAULTS, ...ofMachine, avatar: 'image', quotaPolicy: 'wait' })
  expect(getAssistantSettings()).toEqual(changed)
  // Without notes or pages the account counts as new: 'sassy' is dropped and the defaults are
  // written.
  const { personaTone, addressAs, personaNotes } = ASSISTANT_DEFAULTS
  expect(JSON.parse(readFileSync(dataPath('bot', 'persona.json'), 'utf8'))).toEqual({
    personaTone,
    addressAs,
    personaNotes,
    avatar: 'image',
  })
})
