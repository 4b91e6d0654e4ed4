/*
 * Stores one avatar after another in a fake core and checks which face results. The tests share
 * one loaded module, so the face of one step is where the next begins.
 */
import { expect, test, vi } from 'vitest'
import { ASSISTANT_DEFAULTS } from '../../src/shared/defaults.ts'
import { installFakeCore } from '../testing/fake-core.ts'

const core = installFakeCore({ 'bot:avatarImage': () => 'data:image/png;base64,AAAA' })
/**
 * Imported only after the fake core is installed, since static imports would run ahead of it.
 */
const { currentFace, watchFace } = await import('./face.ts')
const { generatedAvatarUri } = await import('./generated-avatar.ts')
// The first watcher makes the module listen for 'avatar:changed'; without it the pushes below
// would reach nobody.
watchFace(() => {})

async function faceFor(avatar: string) {
  core.answers['settings:getAssistant'] = () => ({ ...ASSISTANT_DEFAULTS, avatar })
  const before = currentFace()
  core.push('avatar:changed')
  // Every finished load sets a new object, so a changed reference shows that the answer has
  // arrived, even if the content is equal.
  await vi.waitFor(() => expect(currentFace()).not.toBe(before))
  return currentFace()
}

test('every kind of avatar that can be stored gets its picture', async () => {
  const portrait = async (style: string, seed: string) => ({
    kind: 'portrait',
    src: await generatedAvatarUri(style, seed),
  })
  expect(await faceFor('dicebear:bottts:gallery-4')).toEqual(await portrait('bottts', 'gallery-4'))
  // Without a third part, the seed is 'ombrel'.
  expect(await faceFor('dicebear:bottts')).toEqual(await portrait('bottts', 'ombrel'))
  expect(await faceFor('dicebear:unknown:x')).toEqual(await portrait('lorelei', 'x'))
  expect(await faceFor('logo')).toEqual(await portrait('openPeeps', 'a3-openPeeps-2'))
  expect(await faceFor('emoji:🦉')).toEqual({ kind: 'emoji', text: '🦉' })
  expect(await faceFor('image')).toEqual({ kind: 'photo', src: 'data:image/png;base64,AAAA' })
  expect(await faceFor('asset:animal:owl')).toEqual({
    kind: 'animal',
    src: expect.stringContaining('animals/owl.png'),
  })
  expect(await faceFor('asset:animal:unicorn')).toEqual({ kind: 'mark' })
})

test('without a readable picture the logo shows, and without settings the default face', async () => {
  core.answers['bot:avatarImage'] = () => ''
  expect(await faceFor('image')).toEqual({ kind: 'mark' })

  core.answers['settings:getAssistant'] = () => {
    throw new Error('no settings')
  }
  core.push('avatar:changed')
  // The face was 'mark' until now, so a portrait proves that the default was loaded.
  await vi.waitFor(() => expect(currentFace().kind).toBe('portrait'))
})
