// Where a build keeps the page of the interface and the scripts that run before it.

import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { app } from 'electron'

const built = (...parts: string[]) => join(app.getAppPath(), 'dist', ...parts)

export const PAGES_ADDRESS = `${pathToFileURL(built('page')).href}/`

export const BRIDGE_SCRIPT = built('electron', 'preload.cjs')
export const CATCHER_SCRIPT = built('electron', 'catcher-preload.cjs')

/** While the interface is being worked on, its development server may take the place of the built page. */
export function pageAddress(route: string): string {
  const server = app.isPackaged ? undefined : process.env.OMBREL_DEV_SERVER
  const page = server || `${PAGES_ADDRESS}index.html`
  return route ? `${page}#${route}` : page
}
