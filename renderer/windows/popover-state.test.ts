/*
 * Checks how the popover state picks a language, starts a recording and follows the local service,
 * with a fake core that records what it is asked. Each test loads its own copy of the module,
 * because the store would otherwise keep the state of the test before. Tests change the fake's
 * answers or `settings` as they go and then look at the store.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { SERVICE_STATES } from '../../src/shared/service-state.ts'
import { installFakeCore } from '../testing/fake-core.ts'

let core: ReturnType<typeof installFakeCore>
let popover: typeof import('./popover-state.ts')
let started: unknown[]
/**
 * The fake reads this variable at each call, so a test can replace the whole object.
 */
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
/**
 * Must follow a call that starts a recording: `starting` is false when nothing is going on, too,
 * and the wait would end at once.
 */
const finished = () => vi.waitFor(() => expect(state().starting).toBe(false))
/**
 * Wraps the message as Electron does for an error from a remote method. The popover has to remove
 * that prefix before it shows the text.
 */
const fail = (message: string) => () => {
  throw new Error(`Error invoking remote method 'recording:start': Error: ${message}`)
}

test('without a default, the language of the interface is suggested, also when it has changed since', async () => {
  // Imported here because the modules are reset before each test; an import at the top would
  // change the language in another copy.
  const { changeLanguage } = await import('../ui/language.ts')
  changeLanguage('zh')
  await popover.readLanguageSettings()
  popover.startMeeting()
  expect(state().pickedLanguage).toBe('zh')
})

test('the language is asked for at each start, until the user makes one the default', async () => {
  // Neither value is usable: `tlh` is not accepted as a language, and the flag is a string instead
  // of `true`. The picker must open anyway and suggest `en`.
  settings = { defaultLanguage: 'tlh', meetingLanguagePromptSkipped: 'yes' }
  await popover.readLanguageSettings()
  popover.startMeeting()
  expect(state()).toMatchObject({ view: 'languagePick', pickedLanguage: 'en' })

  popover.usePopover.setState({ pickedLanguage: 'zh' })
  popover.startPicked()
  await finished()
  expect(started).toEqual([{ title: 'Untitled meeting', language: 'zh', source: 'popover' }])
  // Without the tick, the choice counts for this one recording, and the saved setting stays
  // untouched.
  expect(settings.defaultLanguage).toBe('tlh')

  popover.startMeeting()
  // The `zh` of the last meeting is not remembered.
  expect(state()).toMatchObject({ view: 'languagePick', pickedLanguage: 'en', dontAskAgain: false })
  popover.usePopover.setState({ pickedLanguage: 'ko', dontAskAgain: true })
  popover.startPicked()
  await finished()
  expect(settings).toEqual({ defaultLanguage: 'ko', meetingLanguagePromptSkipped: true })

  // With a default and the prompt switched off, this starts at once, without the picker.
  popover.startMeeting()
  await finished()
  expect(started.at(-1)).toMatchObject({ language: 'ko' })
  expect(state().view).toBe('home')
})

test('the user is told why a recording did not start, but not if they have cancelled it', async () => {
  popover.startMeeting()
  core.answers['recording:start'] = fail("You're offline — Ombrel needs a connection to transcribe")
  popover.startPicked()
  // While the first start is running, neither a second one nor closing the picker may have an
  // effect: one request is sent, and the view stays.
  popover.startPicked()
  popover.closePicker()
  await finished()
  expect(core.asked.filter((channel) => channel === 'recording:start')).toHaveLength(1)
  expect(state()).toMatchObject({ view: 'languagePick' })
  expect(state().startError).toMatch(/^You're offline/)

  // A message that begins with `cancelled:` is the user's own decision, so the picker closes
  // without an error.
  core.answers['recording:start'] = fail('cancelled: recording not started')
  popover.startPicked()
  await finished()
  expect(state()).toMatchObject({ view: 'home', startError: null })
  expect(core.asked).not.toContain('win:hidePopover')
})

test('no error is shown when the recording runs and only the language could not be saved', async () => {
  // Without an answer the save fails, after the recording has been started. The prompt must then
  // stay switched on, since there is no saved default to use instead.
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
  [
    'the local service is down',
    { reachable: false },
    false,
    { problem: SERVICE_STATES.offline.en, signedIn: true },
  ],
])('what the popover knows about the account when %s', async (_, status, signedIn, expected) => {
  // Starts as true to tell the cases apart: a reachable service can turn it to false, but the
  // answer of one that is down must not sign the user out.
  popover.usePopover.setState({ signedIn: true })
  core.answers['daemon:status'] = () => status
  core.answers['daemon:identity'] = () => ({ signedIn })
  await popover.checkSignIn()
  expect(state()).toMatchObject(expected)
})

test('an error because the local service is down disappears when the service is back', async () => {
  core.answers['daemon:status'] = () => ({ reachable: false })
  core.answers['daemon:identity'] = () => ({ signedIn: true })
  core.answers['recording:start'] = fail('Ombrel is still starting')
  popover.startPicked()
  await finished()
  // `problem` is already set, though the test has not called `checkSignIn` itself yet.
  expect(state()).toMatchObject({
    problem: SERVICE_STATES.offline.en,
    startError: 'Ombrel is still starting',
  })
  // One check with the service back must clear both texts, or the old `startError` would remain on
  // the screen.
  core.answers['daemon:status'] = () => ({ reachable: true })
  await popover.checkSignIn()
  expect(state()).toMatchObject({ problem: null, startError: null })
})
