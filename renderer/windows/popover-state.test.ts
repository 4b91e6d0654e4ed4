import { beforeEach, expect, test, vi } from 'vitest'
import { SERVICE_OFFLINE } from '../../src/shared/service-state.ts'
import { installFakeCore } from '../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let popover: typeof import('./popover-state.ts')
let started: unknown[]
let settings: Record<string, unknown>

beforeEach(async () => {
  vi.resetModules()
  started = []
  settings = {}
  core = installFakeCore({
    'settings:get': () => settings,
    'settings:setDefaultLanguage': (language) => {
      settings.defaultLanguage = language
    },
    'settings:setMeetingLanguagePromptSkipped': (skip) => {
      settings.meetingLanguagePromptSkipped = skip
    },
    'recording:start': (options) => {
      started.push(options)
      return { sessionId: 'm' }
    },
    'win:hidePopover': () => {},
  })
  popover = await import('./popover-state.ts')
})

const state = () => popover.usePopover.getState()
const finished = () => vi.waitFor(() => expect(state().starting).toBe(false))
const fail = (message: string) => () => {
  throw new Error(`Error invoking remote method 'recording:start': Error: ${message}`)
}

test('asks for the language at every start until the user wants no more questions', async () => {
  settings = { defaultLanguage: 'tlh', meetingLanguagePromptSkipped: 'yes' }
  await popover.readLanguageSettings()
  popover.start()
  expect(state()).toMatchObject({ view: 'languagePick', pickedLanguage: 'en' })

  popover.usePopover.setState({ pickedLanguage: 'zh' })
  popover.startPicked()
  await finished()
  expect(started).toEqual([{ title: 'Untitled meeting', language: 'zh', source: 'popover' }])
  expect(settings.defaultLanguage).toBe('tlh')

  popover.start()
  expect(state()).toMatchObject({ view: 'languagePick', pickedLanguage: 'en', dontAskAgain: false })
  popover.usePopover.setState({ pickedLanguage: 'ko', dontAskAgain: true })
  popover.startPicked()
  await finished()
  expect(settings).toEqual({ defaultLanguage: 'ko', meetingLanguagePromptSkipped: true })

  popover.start()
  await finished()
  expect(started.at(-1)).toMatchObject({ language: 'ko' })
  expect(state().view).toBe('home')
})

test('a start that the user called off says nothing; one that failed says why and stays', async () => {
  popover.start()
  core.answers['recording:start'] = fail("offline: you're offline")
  popover.startPicked()
  popover.startPicked()
  popover.closePicker()
  await finished()
  expect(core.asked.filter((channel) => channel === 'recording:start')).toHaveLength(1)
  expect(state()).toMatchObject({ view: 'languagePick' })
  expect(state().startError).toMatch(/^You're offline/)

  core.answers['recording:start'] = fail('cancelled: recording not started')
  popover.startPicked()
  await finished()
  expect(state()).toMatchObject({ view: 'home', startError: null })
  expect(core.asked).not.toContain('win:hidePopover')
})

test('settings that can’t be saved don’t make a running recording a failed one', async () => {
  delete core.answers['settings:setDefaultLanguage']
  vi.spyOn(console, 'error').mockImplementation(() => {})
  popover.usePopover.setState({ view: 'languagePick', dontAskAgain: true })
  popover.startPicked()
  await finished()
  expect(state()).toMatchObject({ view: 'home', startError: null, meetingLanguagePromptSkipped: false })
})

test.each([
  ['nobody is signed in', { reachable: true }, false, { problem: null, signedIn: false }],
  ['somebody is signed in', { reachable: true }, true, { problem: null, signedIn: true }],
  ['the service is away', { reachable: false }, false, { problem: SERVICE_OFFLINE, signedIn: true }],
])('when %s', async (_, status, signedIn, expected) => {
  popover.usePopover.setState({ signedIn: true })
  core.answers['daemon:status'] = () => status
  core.answers['daemon:identity'] = () => ({ signedIn })
  await popover.probeAuth()
  expect(state()).toMatchObject(expected)
})

test('the reason goes once the service that a start has missed is back', async () => {
  core.answers['daemon:status'] = () => ({ reachable: false })
  core.answers['daemon:identity'] = () => ({ signedIn: true })
  core.answers['recording:start'] = fail('fetch failed')
  popover.startPicked()
  await finished()
  expect(state()).toMatchObject({ problem: SERVICE_OFFLINE, startError: null })
  core.answers['daemon:status'] = () => ({ reachable: true })
  await popover.probeAuth()
  expect(state()).toMatchObject({ problem: null, startError: null })
})
