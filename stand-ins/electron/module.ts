// The stand-in for the module `electron`, which the application imports.

import { app, becomeReady } from './application.ts'
import * as clipboard from './clipboard.ts'
import { dialog } from './dialogs.ts'
import * as machine from './machine.ts'
import { Menu } from './menus.ts'
import { ipcMain } from './pages.ts'
import * as pictures from './pictures.ts'
import { complete } from './strict.ts'
import { BrowserWindow } from './windows.ts'

const electron = complete('electron', {
  ...clipboard,
  ...machine,
  ...pictures,
  app,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
})

becomeReady()

/**
 * With this export name, Node gives a `require` the object itself, not a namespace around it.
 */
export { electron as 'module.exports' }
