// Draws the pictures in renderer/avatar/animals: npx node scripts/draw-animals.ts

import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { chromium } from 'playwright-core'
import { ANIMALS } from './animals.ts'
import { findBrowser } from './browser.ts'

// Twice the largest avatar on screen.
const SIZE = 128
// Room around the box of the drawings, so that the circle of an avatar cuts off no horns.
const VIEW = '-7 -7 114 114'
const FOLDER = join(import.meta.dirname, '..', 'renderer', 'avatar', 'animals')

await mkdir(FOLDER, { recursive: true })
const browser = await chromium.launch({ executablePath: findBrowser() })
const page = await browser.newPage({ viewport: { width: SIZE, height: SIZE } })
for (const [name, drawing] of Object.entries(ANIMALS)) {
  await page.setContent(
    `<style>body{margin:0}</style><svg viewBox="${VIEW}" width="${SIZE}" height="${SIZE}">${drawing}</svg>`,
  )
  await page.screenshot({ path: join(FOLDER, `${name}.png`), omitBackground: true })
}
await browser.close()
