import { autoUpdater } from 'electron'
import type { UpdateEvents, UpdateFacility } from '../desktop.ts'
import { createEventTable } from '../event-table.ts'

/** The address of the release list; without one there are no updates. */
const FEED = process.env.OMBREL_UPDATE_FEED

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
    if (!FEED || isOccupied) return
    autoUpdater.setFeedURL({ url: FEED, serverType: 'json' })
    isOccupied = true
    autoUpdater.checkForUpdates()
  },
  quitAndInstall: () => autoUpdater.quitAndInstall(),
  on: reports.on,
}
