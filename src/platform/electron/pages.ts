// Where a build has the page of the interface and the scripts that run before it.

import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { app } from 'electron'
import type { WindowOptions } from '../desktop.ts'
import { addressIn } from '../page-address.ts'

const built = (...parts: string[]) => join(app.getAppPath(), 'dist', ...parts)

export const PAGES_ADDRESS = `${pathToFileURL(built('page')).href}/`

export const BRIDGE_SCRIPT = built('electron', 'preload.cjs')
export const CATCHER_SCRIPT = built('electron', 'catcher-preload.cjs')

/** The address of a window's page. Developers can use the interface's development server instead of the built page. */
export function pageAddress(options: WindowOptions): string {
  const server = app.isPackaged ? undefined : process.env.OMBREL_DEV_SERVER
  return addressIn(server || `${PAGES_ADDRESS}index.html`, options)
}
