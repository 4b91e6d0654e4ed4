import { autoUpdater } from 'electron'
import build from '../../shared/build-settings.json' with { type: 'json' }
import type { UpdateEvents, UpdateFacility } from '../desktop.ts'
import { createEventTable } from '../event-table.ts'

const reports = createEventTable<UpdateEvents>()

/** Squirrel refuses a second check while it works on one, and would download an update that is staged once more. */
let isOccupied = false

autoUpdater.on('update-available', () => reports.emit('available'))
autoUpdater.on('update-not-available', () => {
  isOccupied = false
})
// Squirrel verifies and unpacks an update before it reports it, so the end of the download is the end of staging.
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
    // The address of the release list. The environment can't name another: it decides which program runs here.
    const url = build.updateFeed
    if (!url || isOccupied) return
    autoUpdater.setFeedURL({ url, serverType: 'json' })
    isOccupied = true
    autoUpdater.checkForUpdates()
  },
  quitAndInstall: () => autoUpdater.quitAndInstall(),
  on: reports.on,
}
