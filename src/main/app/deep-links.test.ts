import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../platform/desk/desk.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import type { setRunningWork } from '../foundation/running-work.ts'

useFreshHome()

let desk: Desk
let setWork: typeof setRunningWork

beforeEach(async () => {
  vi.resetModules()
  desk = createDesk()
  const { useDesktop } = await import('../../platform/desktop.ts')
  useDesktop(desk)
  setWork = (await import('../foundation/running-work.ts')).setRunningWork
})

describe('a link that begins with ombrel://', () => {
  const token = 'a'.repeat(16)
  const cases: [link: string, events: unknown[][] | null][] = [
    ['https://example.com/', null],
    ['ombrel://[', []],
    ['ombrel://tray/elsewhere', []],
    ['ombrel://shared', [['open-shared']]],
    ['ombrel://setup/google', [['open-chat'], ['chat-preset', '/setup google']]],
    [`ombrel://team/join?token=${token}`, [['team:join-link', token]]],
    [`ombrel://team/join/?token=${token}`, [['team:join-link', token]]],
    [`ombrel://team/join?token=${token.slice(1)}`, []],
    [`ombrel://team/join?token=${token}.`, []],
    ['ombrel://auth/done', [['connections-changed']]],
  ]
  test.each(cases)('%s brings the main window forward with what it asks for', async (link, events) => {
    const { handleDeepLink } = await import('./deep-links.ts')
    const { createMainWindow, mainPageReady } = await import('../windows/main-window.ts')
    const main = createMainWindow()
    const page = desk.seat.openPage(desk.windows.all()[0]!)
    mainPageReady(main)
    main.hide()
    handleDeepLink(link)
    expect(main.isVisible()).toBe(events !== null)
    // The shared pages are fetched before they are shown.
    await vi.waitFor(() => expect(page.received).toEqual(events ?? []))
  })

  test('the menu-bar icon toggles the popover, and leads to the live window during a meeting', async () => {
    const { handleDeepLink } = await import('./deep-links.ts')
    const shown = () =>
      desk.windows
        .all()
        .filter((window) => window.isVisible() && window.options.route)
        .map((window) => window.options.route)
    const click = () => handleDeepLink('ombrel://tray/toggle?x=1000&y=0&w=22&h=24')
    click()
    expect(shown()).toEqual(['popover'])
    click()
    expect(shown()).toEqual([])
    setWork({ isStartInFlight: true })
    click()
    expect(shown()).toEqual(['live'])

    const page = desk.seat.openPage(desk.windows.all().find(({ options }) => options.route === 'live')!)
    setWork({ isStartInFlight: false })
    click()
    expect(shown()).toEqual(['popover'])
    expect(page.received).toEqual([['live:leave']])
  })
})
