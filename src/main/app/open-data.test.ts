/*
 * Starts the application's data with whole, absent or damaged settings files and looks at the
 * notice left for the user. Each row writes its files first, then loads the modules and calls
 * `openData`, and finally takes the notice twice, since taking it must also clear it.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Desktop } from '../../platform/desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { writeData } from '../../testing/stored-meeting.ts'

useFreshHome()
// `openData` works once per loaded module, so each row needs a new copy. The imports inside the
// test then share one registry with the desktop set there.
beforeEach(() => vi.resetModules())

test.each([
  ['without settings', {}, null],
  ['with whole settings', { 'bot/settings.json': '{"readScreen": false}' }, null],
  [
    'with damaged settings of the user',
    { 'bot/settings.json': '{"readScreen": fal' },
    /couldn't read your settings/,
  ],
  ['with damaged settings of the machine', { 'desktop-settings.json': '' }, /couldn't read your settings/],
])('%s, the user is told after the start when their choices no longer apply', async (_, files, told) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  for (const [path, content] of Object.entries(files)) writeData(path, content)
  const { useDesktop } = await import('../../platform/desktop.ts')
  useDesktop({ application: { locale: () => 'en' } } as Desktop)
  const { openData } = await import('./open-data.ts')
  const { takeAccountSwitchNotice } = await import('../account/switch-notice.ts')
  openData()
  const notice = takeAccountSwitchNotice()
  if (told) expect(notice).toMatch(told)
  else expect(notice).toBeNull()
  expect(takeAccountSwitchNotice()).toBeNull()
})
