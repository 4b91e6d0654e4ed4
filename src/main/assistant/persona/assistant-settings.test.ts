import { beforeEach, expect, test } from 'vitest'
import { ASSISTANT_DEFAULTS } from '../../../shared/defaults.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { readData, writeData } from '../../../testing/stored-meeting.ts'
import { storedSettings } from '../../foundation/settings.ts'
import { getAssistantSettings, setAssistantSettings } from './assistant-settings.ts'

useFreshHome()

const ofAgents = { defaultAgent: 'codex', agentTeam: false, quotaPolicy: 'ask' }
const persona = { personaTone: 'sassy', addressAs: 'Captain' }

beforeEach(() => {
  writeData('bot/settings.json', { assistant: persona })
  writeData('desktop-settings.json', { assistant: ofAgents })
})

test('the persona of earlier versions is moved from the settings into its own file', () => {
  const settings = { ...ASSISTANT_DEFAULTS, ...ofAgents, ...persona }
  expect(getAssistantSettings()).toEqual(settings)
  expect(getAssistantSettings()).toEqual(settings)
  expect(JSON.parse(readData('bot/persona.json'))).toEqual(persona)
  expect(storedSettings()).toEqual({ assistant: ofAgents })
})

test('a change of the persona and one of the other settings are stored in their own files', () => {
  writeData('bot/persona.json', {})
  const changed = setAssistantSettings({ avatar: 'image', quotaPolicy: 'wait' })
  expect(changed).toEqual({ ...ASSISTANT_DEFAULTS, ...ofAgents, avatar: 'image', quotaPolicy: 'wait' })
  expect(getAssistantSettings()).toEqual(changed)
  const { personaTone, addressAs, personaNotes } = ASSISTANT_DEFAULTS
  expect(JSON.parse(readData('bot/persona.json'))).toEqual({
    personaTone,
    addressAs,
    personaNotes,
    avatar: 'image',
  })
})
