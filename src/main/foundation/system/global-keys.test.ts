/*
 * Plays another application that holds two shortcuts, with two sets in place of the system's
 * registry, and follows how a refused shortcut is retried, won or dropped.
 */
import { expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { ignoreKeys, keysHeldByOthers, listenForKeys } from './global-keys.ts'

const elsewhere = new Set(['Control+M', 'Control+Space'])
const ours = new Set<string>()
useBareDesktop({
  shortcuts: {
    isRegistered: (keys) => ours.has(keys),
    // The size after `add` is at least 1, so this is true unless the keys are held elsewhere.
    register: (keys) => !elsewhere.has(keys) && ours.add(keys).size > 0,
    unregister: (keys) => void ours.delete(keys),
  },
})

test('a shortcut counts as taken by another application until that gives it up or Ombrel no longer needs it', () => {
  const does = { en: 'Anything', zh: '任何事' }
  for (const keys of ['Control+M', 'Control+S', 'Control+Space']) listenForKeys(keys, does, () => {})
  expect(keysHeldByOthers()).toEqual(['Control+M', 'Control+Space'])
  elsewhere.delete('Control+M')
  // This call itself registers Control+M, because asking retries the refused shortcuts before it
  // answers.
  expect(keysHeldByOthers()).toEqual(['Control+Space'])
  expect(ours).toContain('Control+M')
  ignoreKeys('Control+Space')
  expect(keysHeldByOthers()).toEqual([])
})
