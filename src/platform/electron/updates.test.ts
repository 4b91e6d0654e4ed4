import { EventEmitter } from 'node:events'
import { expect, test, vi } from 'vitest'

const squirrel = vi.hoisted(() => ({ asked: 0 }))
vi.mock('../../shared/build-settings.json', () => ({
  default: { updateFeed: 'https://updates.test/releases.json' },
}))
vi.mock('electron', () => {
  const autoUpdater = Object.assign(new EventEmitter(), {
    setFeedURL: () => {},
    checkForUpdates: () => void squirrel.asked++,
  })
  return { autoUpdater }
})

test('a second check waits for the end of the first, and a downloaded update counts as staged', async () => {
  const { autoUpdater } = await import('electron')
  const { updates } = await import('./updates.ts')
  const reported: unknown[] = []
  updates.on('available', (version) => reported.push(['available', version]))
  updates.on('downloaded', (version) => reported.push(['downloaded', version]))
  updates.on('staged', () => reported.push('staged'))
  updates.on('failed', (error) => reported.push(error.message))

  await updates.check()
  await updates.check()
  expect(squirrel.asked).toBe(1)
  autoUpdater.emit('error', new Error('offline'))
  await updates.check()
  autoUpdater.emit('update-not-available')
  await updates.check()
  autoUpdater.emit('update-available')
  autoUpdater.emit('update-downloaded', {}, 'What is new', '1.1.0')
  await updates.check()
  expect(squirrel.asked).toBe(3)
  expect(reported).toEqual(['offline', ['available', undefined], ['downloaded', '1.1.0'], 'staged'])
})
