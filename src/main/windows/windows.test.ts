/*
 * Runs the window modules on a desk that the tests control, and checks how windows are created,
 * hidden, closed and replaced after a crash. A test opens windows through the modules, plays the
 * user through `desk.seat` or by calls on a window, and then reads the result from `desk.windows`
 * and from the events that a page has received. The desk and the state of the modules last for a
 * whole test, so its steps build on each other and their order matters.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'

useFreshHome()

// The modules remember their windows as long as the application runs, so every test loads the modules anew.
let desk: Desk

/**
 * An import whose path is a variable has no type of its own, so the caller names it. The cast
 * isn't checked: the type argument and the path must name the same module.
 */
async function load<Module>(path: string): Promise<Module> {
  return (await import(path)) as Module
}

beforeEach(async () => {
  vi.resetModules()
  desk = createDesk()
  // The desk must go to the `desktop.ts` that is loaded after the reset, because the window
  // modules loaded later in the test import that same instance. A static import at the top would
  // give an instance from before the reset, and they wouldn't see the desk.
  const { useDesktop } = await load<typeof import('../../platform/desktop.ts')>('../../platform/desktop.ts')
  useDesktop(desk)
})

const openWindows = () => desk.windows.all().filter((window) => window.isVisible())
/**
 * Searches anew at each call. After a crash it therefore finds the replacement, while a variable
 * set earlier still holds the destroyed window.
 */
const windowOf = (route: string) => desk.windows.all().find((window) => window.options.route === route)!

describe('the main window', () => {
  test('gets the events that were sent while its page was loading, in order, once the page is listening', async () => {
    const main = await load<typeof import('./main-window.ts')>('./main-window.ts')
    // The list expected below has `open-chat` once, although it is sent twice, here quietly and
    // before any window exists.
    main.sendToMainWindowQuiet('open-chat')
    main.createMainWindow()
    const page = desk.seat.openPage(windowOf(''))
    main.sendToMainWindow('open-chat')
    main.sendToMainWindow('chat-preset', '/setup google')
    expect(page.received).toEqual([])

    // A report that doesn't come from the main window must not release the waiting events.
    main.mainPageReady(null)
    expect(page.received).toEqual([])
    main.mainPageReady(windowOf(''))
    main.sendToMainWindowQuiet('connections-changed')
    expect(page.received).toEqual([['open-chat'], ['chat-preset', '/setup google'], ['connections-changed']])

    // Loading the page again ends its readiness: new events wait for the next report, and those
    // already delivered aren't repeated.
    const reloaded = desk.seat.openPage(windowOf(''))
    main.sendToMainWindowQuiet('open-shared')
    expect(reloaded.received).toEqual([])
    main.mainPageReady(windowOf(''))
    expect(reloaded.received).toEqual([['open-shared']])
  })

  test('is created again after the user has closed it', async () => {
    const main = await load<typeof import('./main-window.ts')>('./main-window.ts')
    const first = main.createMainWindow()
    first.close()
    expect(main.getMainWindow()).toBeNull()
    main.focusMainWindow()
    expect(openWindows()).toHaveLength(1)
  })
})

describe('the popover', () => {
  test('hides when anything else is clicked, on any display', async () => {
    const bounds = (x: number) => ({ x, y: 0, width: 1000, height: 800 })
    const display = (id: number) => ({
      id,
      bounds: bounds(id * 1000),
      workArea: bounds(id * 1000),
      scaleFactor: 1,
    })
    desk.seat.arrange([display(0), display(1)])
    const popover = await load<typeof import('./popover.ts')>('./popover.ts')

    popover.togglePopover()
    // The popover and one click catcher for each of the two displays make three.
    expect(openWindows()).toHaveLength(3)
    const catcher = desk.windows.all().find((window) => popover.isClickCatcher(window))!
    // The focus runs `hidePopover`, which closes both catchers but only hides the popover. So no
    // window is visible afterwards, yet one still exists.
    catcher.focus()
    expect(openWindows()).toEqual([])
    expect(desk.windows.all()).toHaveLength(1)

    popover.togglePopover()
    popover.togglePopover()
    expect(popover.isPopoverVisible()).toBe(false)
  })
})

describe('the live window', () => {
  test('hides instead of closing, keeps its place, and closes for good when Ombrel quits', async () => {
    const live = await load<typeof import('./live-window.ts')>('./live-window.ts')
    const { beginQuit } = await load<typeof import('./quitting.ts')>('./quitting.ts')
    live.warmLiveWindow()
    expect(live.isLiveWindowVisible()).toBe(false)
    live.showLiveWindow()
    const window = windowOf('live')
    window.setBounds({ x: 40, y: 50 })
    window.close()
    expect(window.isDestroyed()).toBe(false)
    // The icon's place is passed too, but the place that the window was given before wins.
    live.showLiveWindow({ x: 900, y: 0, width: 22, height: 24 })
    expect(window.bounds()).toMatchObject({ x: 40, y: 50 })
    // The display on which the window was is gone.
    window.hide()
    window.setBounds({ x: 3000 })
    live.showLiveWindow()
    expect(window.bounds().x).toBeLessThan(1440)

    // The same `close()` only hid the window above. Now `isQuitting` returns true, so it is really
    // destroyed.
    beginQuit()
    window.close()
    expect(window.isDestroyed()).toBe(true)
  })
})

describe('the consent notice', () => {
  const showing = { mode: 'pending', title: 'Weekly', source: 'shortcut' } as const

  test('reports when the user closes it, but not when the core does', async () => {
    const consent = await load<typeof import('./consent-window.ts')>('./consent-window.ts')
    const onClosed = vi.fn()
    consent.showConsentWindow(showing, { focus: true, onClosed })
    consent.closeConsentWindow()
    expect(onClosed).not.toHaveBeenCalled()
    expect(desk.windows.all()).toEqual([])

    consent.showConsentWindow(showing, { focus: true, onClosed })
    expect(consent.getConsentNoticePayload()).toEqual(showing)
    // Closing the window directly, not through `closeConsentWindow`, is how the test plays the
    // user's part.
    windowOf('consent').close()
    expect(onClosed).toHaveBeenCalledOnce()
    expect(consent.getConsentNoticePayload()).toBeNull()
  })
})

test('a new card covers the visible one in the banner, which shows again afterwards', async () => {
  const banner = await load<typeof import('./banner-window.ts')>('./banner-window.ts')
  const offer = { kind: 'meeting', app: 'Zoom' } as const
  const reminder = (title: string) => ({ kind: 'reminder', title, text: 'It is time', at: 0 }) as const
  const [tea, call] = [reminder('Tea'), reminder('Call Lena')]
  banner.showBanner(offer)
  const page = desk.seat.openPage(windowOf('banner'))
  banner.showBanner(tea)
  banner.showBanner(call)
  // Meanwhile, the recording that was offered has started.
  banner.closeBanner(offer)
  // Without an argument, this closes the visible card, `call`. The offer at the bottom is already
  // gone, so `tea` is the one left to show.
  banner.closeBanner()
  expect(page.received.at(-1)).toEqual(['banner:payload', tea])
  // This card is already closed, so the visible one doesn't slide in again.
  const { length } = page.received
  banner.closeBanner(offer)
  expect(page.received).toHaveLength(length)
  expect(openWindows()).toHaveLength(1)
  // The last card takes the window with it, so the next part has to open a page again.
  banner.closeBanner()
  expect(desk.windows.all()).toEqual([])

  // An offer whose recording is starting doesn't come back when a reminder that has covered it is closed.
  banner.showBanner(offer)
  desk.seat.openPage(windowOf('banner'))
  banner.hideOffer(offer)
  banner.showBanner(tea)
  expect(banner.isBannerVisible()).toBe(true)
  banner.closeBanner()
  expect(banner.isBannerVisible()).toBe(false)
  // Unlike a closed card, a hidden offer is remembered, and it returns with the same content.
  banner.showOfferAgain()
  expect([banner.isBannerVisible(), banner.getBannerPayload()]).toEqual([true, offer])
  banner.closeBanner()
  // Even with no card left, the payload is an object and not null, so it can't tell whether the
  // banner is showing something.
  expect(banner.getBannerPayload()).toEqual({ kind: 'meeting', app: '' })
})

test('after days away, each routine has only its latest card', async () => {
  const banner = await load<typeof import('./banner-window.ts')>('./banner-window.ts')
  // Six cards are shown, but a later one replaces the earlier one of the same `task`. Only the two
  // with `at` 3 remain, and `news` was shown last, so it comes first.
  for (const at of [1, 2, 3]) {
    for (const task of ['brief', 'news'])
      banner.showBanner({ kind: 'reminder', title: task, text: '', at, task })
  }
  const seen = []
  // Each pass notes the visible card and then closes it, which uncovers the next. The second
  // condition lets the first pass run in any case.
  for (; banner.isBannerVisible() || seen.length === 0; banner.closeBanner())
    seen.push(banner.getBannerPayload())
  expect(seen).toMatchObject([
    { title: 'news', at: 3 },
    { title: 'brief', at: 3 },
  ])
})

describe('a window whose page has crashed', () => {
  // Only emits the event on the window, so replacing or removing the window is up to the code that
  // listens for it.
  const crash = (route: string) => windowOf(route).emit('gone', 'crashed')

  test('opens again in the same place with the same content, but not if it crashes again at once', async () => {
    const main = await load<typeof import('./main-window.ts')>('./main-window.ts')
    const live = await load<typeof import('./live-window.ts')>('./live-window.ts')
    const overlay = await load<typeof import('./dictation-overlay.ts')>('./dictation-overlay.ts')
    const banner = await load<typeof import('./banner-window.ts')>('./banner-window.ts')
    const consent = await load<typeof import('./consent-window.ts')>('./consent-window.ts')
    const onClosed = vi.fn()
    const routes = ['', 'live', 'dictation', 'banner', 'consent']
    const card = { kind: 'reminder', title: 'Tea', text: 'It is time', at: 0 } as const
    main.createMainWindow()
    live.showLiveWindow()
    overlay.showDictationOverlay()
    banner.showBanner(card)
    consent.showConsentWindow(
      { mode: 'pending', title: 'Weekly', source: 'shortcut' },
      { focus: true, onClosed },
    )
    for (const route of routes) desk.seat.openPage(windowOf(route))
    // Moves these two away from where they were opened, so that a replacement in the default place
    // would fail the comparison of bounds.
    for (const route of ['', 'live']) windowOf(route).setBounds({ x: 60, y: 70 })
    const quit = vi.fn()
    desk.on('all-windows-closed', quit)

    for (const route of routes) {
      // Has to be kept before the crash, since `windowOf` finds the new window afterwards.
      const crashed = windowOf(route)
      crash(route)
      desk.seat.openPage(windowOf(route))
      expect(crashed.isDestroyed()).toBe(true)
      expect(windowOf(route).isVisible()).toBe(true)
      expect(windowOf(route).bounds()).toEqual(crashed.bounds())
    }
    expect(main.getMainWindow()).toBe(windowOf(''))
    expect(banner.getBannerPayload()).toEqual(card)
    expect(onClosed).not.toHaveBeenCalled()

    // The first crash was hidden from the caller because the notice came back. The second one ends
    // it, so it is reported like a close, and just once.
    crash('consent')
    expect(onClosed).toHaveBeenCalledOnce()
    // The consent window no longer exists, so `windowOf` would find nothing to crash.
    for (const route of routes.filter((other) => other !== 'consent')) crash(route)
    expect(desk.windows.all()).toEqual([])
    // Giving up after a second crash isn't final: a window that is asked for again is created
    // anew.
    main.focusMainWindow()
    live.showLiveWindow()
    expect(openWindows()).toHaveLength(2)
  })

  test('is created again only when it is next shown, if it was hidden', async () => {
    const live = await load<typeof import('./live-window.ts')>('./live-window.ts')
    const popover = await load<typeof import('./popover.ts')>('./popover.ts')
    live.warmLiveWindow()
    popover.togglePopover()
    // The second toggle leaves the popover hidden but still existing, as warming does with the
    // live window.
    popover.togglePopover()
    crash('live')
    crash('popover')
    expect(desk.windows.all()).toEqual([])
    live.showLiveWindow()
    popover.togglePopover()
    expect([live.isLiveWindowVisible(), popover.isPopoverVisible()]).toEqual([true, true])
  })
})

test('the palette hides when the user clicks elsewhere, and opens again after a crash', async () => {
  const { togglePaletteWindow } = await load<typeof import('./palette-window.ts')>('./palette-window.ts')
  const { createMainWindow } = await load<typeof import('./main-window.ts')>('./main-window.ts')
  const main = createMainWindow()
  togglePaletteWindow()
  const page = desk.seat.openPage(windowOf('palette'))
  expect(page.received).toEqual([['palette:show']])
  expect(windowOf('palette').isVisible()).toBe(true)
  // Moving the focus to another window is what hides the palette. It isn't destroyed, as
  // `windowOf` still finds it.
  main.focus()
  expect(windowOf('palette').isVisible()).toBe(false)

  // The palette is hidden when it crashes, so the next toggle has to show it in a working window,
  // whose page gets its own `palette:show`.
  windowOf('palette').emit('gone', 'crashed')
  togglePaletteWindow()
  expect(desk.seat.openPage(windowOf('palette')).received).toEqual([['palette:show']])
})
