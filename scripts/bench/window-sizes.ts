import { setTimeout as wait } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import {
  BANNER,
  CONSENT,
  DICTATION,
  LIVE,
  PALETTE,
  POPOVER,
  SNAP,
} from '../../src/main/windows/window-places.ts'
import type { Figure } from './figure.ts'
import type { Subject } from './subject.ts'

const SMALL_WINDOW_KB = 90
const LOADED_MS = 1500

const WINDOWS: Record<string, { width: number; height: number }> = {
  live: LIVE,
  popover: POPOVER,
  banner: BANNER,
  consent: CONSENT,
  dictation: DICTATION,
  snap: SNAP,
  palette: PALETTE,
  '': { width: 1180, height: 875 },
}

/** What each window loads by itself: markup, scripts and styles, compressed. */
export async function measureWindowSizes(subject: Subject): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const route of Object.keys(WINDOWS)) {
    const files = await filesOf(subject, route)
    const sizes = await Promise.all(files.map(compressedSize))
    figures.push({
      name: route ? `Size of the window "${route}"` : 'Size of the main window',
      value: sizes.reduce((sum, size) => sum + size) / 1024,
      unit: 'KB',
      limit: route ? SMALL_WINDOW_KB : undefined,
    })
  }
  return figures
}

/** A page beside the desk gets no answer from the core, so it loads what every window of its kind does. */
async function filesOf({ browser, tab }: Subject, route: string): Promise<string[]> {
  const page = await browser.newTab()
  await page.resize(WINDOWS[route]!.width, WINDOWS[route]!.height)
  await page.go(`${await tab.run<string>('location.origin')}/page/index.html#${route}`)
  await wait(LOADED_MS)
  const files = await page.run<string[]>(
    `[location.href, ...performance.getEntriesByType('resource').map(({ name }) => name)]`,
  )
  await page.close()
  return [...new Set(files)].filter((file) => /\.(?:html|js|css)(?:#|$)/.test(file))
}

async function compressedSize(file: string): Promise<number> {
  const answer = await fetch(file)
  return gzipSync(await answer.arrayBuffer()).length
}
