/*
 * Checks that setup progress is kept per account, and that progress in the machine's settings is
 * moved over once or dropped.
 */
import { mkdirSync, statSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { openSpace } from '../../testing/open-space.ts'
import { writeData } from '../../testing/stored-meeting.ts'
import { spaceDir } from '../account/space-links.ts'
import { storedSettings } from '../foundation/settings.ts'
import { getGoogleSetup, setGoogleSetup } from './setup-progress.ts'

useFreshHome()

test('each account has its own progress, in a file that only the user can read', () => {
  openSpace('kim')
  setGoogleSetup({ step: 1 })
  expect(setGoogleSetup({ email: 'kim@b.co' })).toEqual({ step: 1, email: 'kim@b.co' })
  const file = `${spaceDir('kim')}/gws/setup-progress.json`
  // The mode also holds the file type, which the mask removes.
  expect([file, `${spaceDir('kim')}/gws`].map((path) => statSync(path).mode & 0o777)).toEqual([0o600, 0o700])
  openSpace('lee')
  expect(getGoogleSetup()).toEqual({})
})

test.each([
  [' Kim@b.co', { email: 'kim@b.co ', step: 2 }],
  ['lee@b.co', {}],
])('progress from earlier versions is taken over only for the same Google account: %s', (email, expected) => {
  writeData('desktop-settings.json', {
    google: { proxy: 'http://proxy', setup: { email: 'kim@b.co ', step: 2 } },
  })
  mkdirSync(`${spaceDir('local')}/gws`, { recursive: true })
  writeFileSync(`${spaceDir('local')}/gws/ombrel.json`, JSON.stringify({ email }))
  expect(getGoogleSetup()).toEqual(expected)
  // The first read has created the account's own file, so this one takes the other branch and must
  // agree.
  expect(getGoogleSetup()).toEqual(expected)
  // The old progress is cleared even when it was dropped, while the proxy beside it stays.
  expect(storedSettings()).toEqual({ google: { proxy: 'http://proxy', setup: {} } })
})
