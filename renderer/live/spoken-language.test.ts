/*
 * Runs one session through the store step by step, so each step starts from the state the last one
 * left. Both modules load after the fake core is in place.
 */
import { expect, test, vi } from 'vitest'
import type { ActiveSession } from '../../src/shared/contract/recording.ts'
import { installFakeCore } from '../testing/fake-core.ts'

test('the language is that of the recording until the user changes it, and stays the same when the core refuses', async () => {
  vi.useFakeTimers()
  const core = installFakeCore({})
  const { useLive } = await import('./recording.ts')
  const spoken = await import('./spoken-language.ts')
  const language = () => spoken.useSpokenLanguage.getState().language
  const error = () => useLive.getState().liveError
  const hear = (session: ActiveSession) =>
    useLive.setState({ live: { state: { recording: true, session }, segments: [] } })
  const sync: ActiveSession = { id: '2026-10-05/09-00-00_sync', title: 'Sync', language: 'fr' }

  // 'xx' is not in LANGS, so the default stays and nothing is settled. The same session can then
  // still bring 'fr', after which 'de' is ignored.
  hear({ ...sync, language: 'xx' })
  expect(language()).toBe('en')
  hear(sync)
  hear({ ...sync, language: 'de' })
  expect(language()).toBe('fr')

  const changing = spoken.changeLanguage('en')
  expect(language()).toBe('en')
  await changing
  expect(language()).toBe('fr')
  expect(error()).toBe("Couldn't switch to English — still transcribing Français.")
  await vi.advanceTimersByTimeAsync(4000)
  expect(error()).toBeNull()

  // Until here the fake core had no answer for this call, which made it fail.
  core.answers['recording:setLanguage'] = () => {}
  await spoken.changeLanguage('ko')
  hear(sync)
  expect(language()).toBe('ko')
})
