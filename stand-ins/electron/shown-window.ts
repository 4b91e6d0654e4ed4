// A window on the screen of the test's Mac. Its content is shown in a page of the browser.

import { existsSync, readFileSync } from 'node:fs'
import type { BrowserContext, Page } from 'playwright-core'
import { type PreparedPage, preparePage } from './page.ts'
import type { Answer, ApplicationSide, PageOptions } from './sides.ts'
import type { Call } from './wire.ts'

export interface ShownWindow {
  readonly id: number
  readonly route: string
  readonly application: Call<ApplicationSide>
  /** The page of the browser; only defined after it has loaded. */
  readonly page: Page
  isLoaded: boolean
  /** Whether the window is shown and not minimised. */
  isSeen: boolean
  /** Opens the page and returns when it has loaded. */
  load(): Promise<void>
  show(isSeen: boolean): void
  resize(width: number, height: number): void
  push(channel: string, args: unknown[]): void
  answer(request: string, answer: Answer): void
  end(): void
}

export function showWindow(
  browser: BrowserContext,
  application: Call<ApplicationSide>,
  id: number,
  options: PageOptions,
  faults: string[],
): ShownWindow {
  const opening = browser.newPage()
  let page: Page
  /** Does something with the page when it is open. Errors are ignored, since the page may be closing. */
  const tell = (act: (opened: Page) => Promise<unknown>) => void opening.then(act).catch(() => {})

  const window: ShownWindow = {
    id,
    route: options.route,
    application,
    get page() {
      return page
    },
    isLoaded: false,
    isSeen: options.isSeen,
    async load() {
      page = await opening
      await prepare(page, application, id, options, faults)
      await page.goto(options.url)
      window.isLoaded = true
      if (window.isSeen !== options.isSeen) window.show(window.isSeen)
    },
    show(isSeen) {
      window.isSeen = isSeen
      const show = (isSeenNow: boolean) => (globalThis as unknown as PreparedPage).standInShow(isSeenNow)
      tell((opened) => opened.evaluate(show, isSeen))
    },
    resize: (width, height) => tell((opened) => opened.setViewportSize({ width, height })),
    push(channel, args) {
      const hear = (sent: { channel: string; args: unknown[] }) =>
        (globalThis as unknown as PreparedPage).standInHear(sent.channel, sent.args)
      tell((opened) => opened.evaluate(hear, { channel, args }))
    },
    answer(request, answer) {
      const take = (given: { request: string; answer: Answer }) =>
        (globalThis as unknown as PreparedPage).standInAnswer(given.request, given.answer)
      tell((opened) => opened.evaluate(take, { request, answer }))
    },
    end: () => tell((opened) => opened.close()),
  }
  return window
}

/** Connects the page with the application: the page can send requests, and the application hears what happens in the page. */
async function prepare(
  page: Page,
  application: Call<ApplicationSide>,
  id: number,
  { route, preload, believesSeen, width, height }: PageOptions,
  faults: string[],
): Promise<void> {
  page.on('pageerror', (error) => faults.push(`In the page "${route}": ${error.stack}`))
  page.on('console', (message) => void application('logged', id, message.type(), message.text()))
  page.on('framenavigated', (frame) => {
    if (frame === page.mainFrame()) void application('navigated', id, frame.url())
  })
  page.on('load', () => void application('loaded', id))

  await page.setViewportSize({ width, height })
  await page.exposeFunction('standInInvoke', (request: string, channel: string, args: unknown[]) =>
    application('invoke', id, page.url(), request, channel, args),
  )
  await page.exposeFunction('standInTell', (channel: string, args: unknown[]) =>
    application('tell', id, page.url(), channel, args),
  )
  await page.exposeFunction('standInOpen', (url: string) => application('openWindow', id, url))
  await page.exposeFunction('standInFault', (what: string) => faults.push(what))
  if (!existsSync(preload)) faults.push(`Unable to load preload script: ${preload}`)
  const script = `(require, module, exports) => {${readFileSync(preload, 'utf8')}\n}`
  await page.addInitScript({ content: `(${preparePage})(${believesSeen}, ${script})` })
}
