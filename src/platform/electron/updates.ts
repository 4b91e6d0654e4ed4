import { autoUpdater } from 'electron'
import build from '../../shared/build-settings.json' with { type: 'json' }
import type { UpdateEvents, UpdateFacility } from '../desktop.ts'
import { createEventTable } from '../event-table.ts'

const reports = createEventTable<UpdateEvents>()

/**
 * True during a check and after an update was staged. Squirrel, which does the updates on a Mac, refuses a second check at the
 * same time, and would download a staged update again.
 */
let isOccupied = false

autoUpdater.on('update-available', () => reports.emit('available'))
autoUpdater.on('update-not-available', () => {
  isOccupied = false
})
// Squirrel verifies and unpacks an update before it reports the end of the download, so the update is already staged.
autoUpdater.on('update-downloaded', (_event, _notes, name) => {
  reports.emit('downloaded', name || undefined)
  reports.emit('staged')
})
autoUpdater.on('error', (error) => {
  isOccupied = false
  reports.emit('failed', error)
})
autoUpdater.on('before-quit-for-update', () => reports.emit('quit-for-update'))

export const updates: UpdateFacility = {
  async check() {
    // The address of the release list decides which program will run here, so it can't be changed by an environment variable.
    const url = build.updateFeed
    if (!url || isOccupied) return
    autoUpdater.setFeedURL({ url, serverType: 'json' })
    isOccupied = true
    autoUpdater.checkForUpdates()
  },
  quitAndInstall: () => autoUpdater.quitAndInstall(),
  on: reports.on,
}
