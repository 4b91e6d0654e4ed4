import type { DeskOptions } from '../platform/desk/desk.ts'
import type { DeskWindow } from '../platform/desk/windows.ts'

/** A new desk on which the main window is open and has its page, for the core as it is loaded now. */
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
