import type { DesktopEvents, Display, Point, UpdateEvents } from '../desktop.ts'
import type { EventTable } from '../event-table.ts'
import type { OpenDialog } from './dialogs.ts'
import type { OpenNotice } from './notices.ts'
import type { DeskWindow } from './windows.ts'

/** What happens at the desk from outside: the browser reports it, and tests do it by hand. */
export interface Seat {
  /** Loads the page of a window to its end, without a browser. */
  openPage(window: DeskWindow): TestPage
  dialogs(): OpenDialog[]
  notices(): OpenNotice[]
  /** Links, files and folders that the core has opened, in order. */
  readonly opened: string[]
  /** Presses a global shortcut; false when nobody has registered it. */
  press(keys: string): boolean
  pointAt(point: Point): void
  arrange(displays: Display[]): void
  setAppearance(appearance: 'light' | 'dark'): void
  emit: EventTable<DesktopEvents>['emit']
  reportUpdate: EventTable<UpdateEvents>['emit']
  /** How the application has ended; null while it runs. */
  ending(): { exitCode: number; startsAgain: boolean } | null
}

export interface TestPage {
  ask(channel: string, ...args: unknown[]): Promise<unknown>
  tell(channel: string): void
  /** What the core has pushed to the page. */
  readonly received: [channel: string, ...payload: unknown[]][]
}
