/*
 * Calls request handlers as a page would and checks who gets an answer and what an error gives
 * away. A simulated desktop collects what the guard registers: handlers by channel in `handlers`,
 * and the decision about navigation in `isAllowedAddress`. Each test imports the guard only after
 * the modules have been reset, so neither its state nor an earlier desktop carries over.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { AskingPage, Desktop, DesktopWindow } from '../../platform/desktop.ts'

type Handler = (page: AskingPage, args: unknown[]) => Promise<unknown>

const PAGES = 'file:///Applications/Ombrel.app/renderer/'
/**
 * Recognised by identity alone, so another empty object counts as a different window.
 */
const catcher = {} as DesktopWindow
const handlers = new Map<string, Handler>()
let isAllowedAddress: (url: string) => boolean

vi.mock('../windows/popover.ts', () => ({ isClickCatcher: (window: unknown) => window === catcher }))

beforeEach(async () => {
  vi.resetModules()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  handlers.clear()
  const desktop = {
    application: { isPackaged: false, locale: () => 'en' },
    requests: {
      pagesAddress: PAGES,
      handle: (channel: string, handler: Handler) => handlers.set(channel, handler),
      guardNavigation: (decide: (url: string) => boolean) => {
        isAllowedAddress = decide
      },
    },
  }
  const { useDesktop } = await import('../../platform/desktop.ts')
  useDesktop(desktop as unknown as Desktop)
})

/**
 * Always sends the arguments `['a', 1]`; only the address and the window of the asking page vary.
 */
function ask(channel: string, url: string, window: DesktopWindow | null = null): Promise<unknown> {
  return handlers.get(channel)!({ url, window, send: () => {} }, ['a', 1])
}

test('only the pages of the interface get an answer', async () => {
  // Set before the import, so that the address is in place even if it is read while the module
  // loads.
  vi.stubEnv('OMBREL_DEV_SERVER', 'http://localhost:5173')
  const { guardNavigation, handle } = await import('./request-guard.ts')
  handle('todos:list', (_, args) => args)
  guardNavigation()

  const dataPage = 'data:text/html,<p>'
  // The near misses matter most: another port on the same host, another application's folder, an
  // empty address, and a data page outside the click catcher's window.
  const cases: [string, DesktopWindow | null, boolean][] = [
    [`${PAGES}index.html#live`, null, true],
    ['http://localhost:5173/#live', null, true],
    ['http://localhost:5174/', null, false],
    ['https://example.com/', null, false],
    ['file:///Applications/Other.app/renderer/index.html', null, false],
    ['', null, false],
    [dataPage, catcher, true],
    [dataPage, {} as DesktopWindow, false],
  ]
  for (const [url, window, isAnswered] of cases) {
    // The address is passed to `expect` as a label, so a failure names the case.
    const answer = ask('todos:list', url, window)
    if (isAnswered) await expect(answer, url).resolves.toEqual(['a', 1])
    else await expect(answer, url).rejects.toThrow("That didn't go through — try again from Ombrel.")
  }
  // Five of the eight cases are refused, yet there is one warning.
  expect(console.warn, 'only the first refusal is logged').toHaveBeenCalledOnce()
  expect(isAllowedAddress(`${PAGES}index.html`)).toBe(true)
  expect(isAllowedAddress('https://example.com/')).toBe(false)
  vi.unstubAllEnvs()
})

test('when another account takes over, pages that are still open can no longer change anything', async () => {
  // Imported after the reset, like the guard, so that both use the same `runningWork`.
  const { setRunningWork } = await import('../foundation/running-work.ts')
  const { handle } = await import('./request-guard.ts')
  const write = vi.fn()
  handle('todos:add', write)
  await ask('todos:add', `${PAGES}index.html`)
  setRunningWork({ isRelaunching: true })
  // Not awaited, since only the effect counts here: the handler must not run a second time.
  void ask('todos:add', `${PAGES}index.html`)
  expect(write).toHaveBeenCalledOnce()
})

test('only the message of an error reaches the page', async () => {
  const { handle } = await import('./request-guard.ts')
  handle('a:b', () =>
    Promise.reject(Object.assign(new Error('The disk is full.'), { code: 'ENOSPC', token: 'x' })),
  )
  // A handler may also throw at once instead of returning a rejected promise, and throw something
  // that isn't an `Error`. Its words must still reach the page.
  handle('c:d', () => {
    throw 'plain words'
  })
  const failure = await ask('a:b', `${PAGES}index.html`).catch((error: Error) => error)
  expect(failure).toEqual(new Error('The disk is full.'))
  // Checked separately, so that extra fields such as `code` and `token` can't slip through beside
  // an equal message.
  expect(Object.keys(failure as Error)).toEqual([])
  expect(console.error).toHaveBeenCalledWith('[ipc] a:b failed: The disk is full.')
  await expect(ask('c:d', `${PAGES}index.html`)).rejects.toThrow('plain words')
})

test("a picture that can't be stored is refused with a sentence, and the log has the system's own words", async () => {
  const { handle } = await import('./request-guard.ts')
  const refusal = { code: 'EACCES', syscall: 'mkdir' }
  // The system's message contains a path in the user's home folder. It belongs in the log, while
  // the page gets a sentence chosen for the refusal.
  handle('a:b', () => Promise.reject(Object.assign(new Error("EACCES, mkdir '/Users/ann/x'"), refusal)))
  await expect(ask('a:b', `${PAGES}index.html`)).rejects.toThrow("Couldn't save that — Ombrel isn't allowed")
  expect(console.error).toHaveBeenCalledWith("[ipc] a:b failed: EACCES, mkdir '/Users/ann/x'")
})
