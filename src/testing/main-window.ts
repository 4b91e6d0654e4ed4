import type { DeskOptions } from '../platform/desk/desk.ts'
import type { DeskWindow } from '../platform/desk/windows.ts'

/**
 * Opens the main window with its page on a new desk. The core is loaded only here, so a test can prepare its environment
 * first.
 */
export async function openMainWindow(options?: DeskOptions) {
  const { createDesk } = await import('../platform/desk/desk.ts')
  const { useDesktop } = await import('../platform/desktop.ts')
  const desk = createDesk(options)
  useDesktop(desk)
  const { createMainWindow, mainPageReady } = await import('../main/windows/main-window.ts')
  const window = createMainWindow() as DeskWindow
  const page = desk.seat.openPage(window)
  mainPageReady(window)
  return { desk, page }
}
