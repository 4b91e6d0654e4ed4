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

/** React takes two thirds of it. A window that loads the code of another screen has far more, and opens later. */
const SMALL_WINDOW_KB = 95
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

/**
 * What each window loads for its first drawing: markup, scripts and styles, compressed. What it fetches after that, so
 * that no click has to wait for it later, delays nobody, so it is only reported.
 */
export async function measureWindowSizes(subject: Subject): Promise<Figure[]> {
  const figures: Figure[] = []
  for (const route of Object.keys(WINDOWS)) {
    const { first, ahead } = await filesOf(subject, route)
    const name = route ? `window "${route}"` : 'main window'
    figures.push(
      {
        name: `Size of the ${name}`,
        value: await compressedSize(first),
        unit: 'KB',
        limit: route ? SMALL_WINDOW_KB : undefined,
      },
      { name: 'Fetched ahead after its first drawing', value: await compressedSize(ahead), unit: 'KB' },
    )
  }
  return figures
}

/**
 * The files that a window asks for until it shows something, and those after that. A page beside the desk gets no answer from the
 * core, so it loads what every window of its kind does.
 */
async function filesOf(
  { browser, tab }: Subject,
  route: string,
): Promise<Record<'first' | 'ahead', string[]>> {
  const page = await browser.newTab()
  await page.resize(WINDOWS[route]!.width, WINDOWS[route]!.height)
  await page.go(`${await tab.run<string>('location.origin')}/page/index.html#${route}`)
  await wait(LOADED_MS)
  const files = await page.run<{ name: string; isAhead: boolean }[]>(`(() => {
    // A window that has nothing to show yet, such as a notice without a text, isn't drawn.
    const [drawing] = performance.getEntriesByName('first-contentful-paint')
    const files = performance.getEntriesByType('resource')
      .map(({ name, startTime }) => ({ name, isAhead: startTime > drawing?.startTime }))
    return [{ name: location.href, isAhead: false }, ...files]
  })()`)
  await page.close()
  const { first = [], ahead = [] } = Object.groupBy(
    files.filter(({ name }) => /\.(?:html|js|css)(?:#|$)/.test(name)),
    ({ isAhead }) => (isAhead ? 'ahead' : 'first'),
  )
  return { first: first.map(({ name }) => name), ahead: ahead.map(({ name }) => name) }
}

async function compressedSize(files: string[]): Promise<number> {
  const sizes = await Promise.all(
    [...new Set(files)].map(async (file) => {
      const answer = await fetch(file)
      return gzipSync(await answer.arrayBuffer()).length
    }),
  )
  return sizes.reduce((sum, size) => sum + size, 0) / 1024
}
