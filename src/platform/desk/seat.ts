import type { DesktopEvents, Display, Point, UpdateEvents } from '../desktop.ts'
import type { EventTable } from '../event-table.ts'
import type { OpenDialog } from './dialogs.ts'
import type { OpenNotice } from './notifications.ts'
import type { DeskWindow } from './windows.ts'

/** What a user can do and see at the desk. A connected browser reports it, and tests call these functions directly. */
export interface Seat {
  /** Acts as the loaded page of a window, without a browser. */
  openPage(window: DeskWindow): TestPage
  dialogs(): OpenDialog[]
  notices(): OpenNotice[]
  /** The links, files and folders that the core has opened, in this order. */
  readonly opened: string[]
  /** Presses a global shortcut. Returns false if it isn't registered. */
  press(keys: string): boolean
  pointAt(point: Point): void
  arrange(displays: Display[]): void
  setAppearance(appearance: 'light' | 'dark'): void
  emit: EventTable<DesktopEvents>['emit']
  reportUpdate: EventTable<UpdateEvents>['emit']
  /** How the application has ended; null while it is running. */
  ending(): { exitCode: number; startsAgain: boolean } | null
}

export interface TestPage {
  ask(channel: string, ...args: unknown[]): Promise<unknown>
  tell(channel: string): void
  /** The events that the core has pushed to the page. */
  readonly received: [channel: string, ...payload: unknown[]][]
}
