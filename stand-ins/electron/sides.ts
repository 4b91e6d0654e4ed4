// The functions that the stand-in for Electron's module and the Mac of a test can call on the other side.

import type { ContextMenuParams, MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from 'electron'

export interface Answer {
  value?: unknown
  error?: string
}

export interface PageOptions {
  url: string
  /** The part of the address after "#", or "data:" for a data URL. */
  route: string
  /** The path of the preload script. */
  preload: string
  isSeen: boolean
  /** Whether the page is told at first that it is visible. */
  believesSeen: boolean
  width: number
  height: number
}

/** The functions of the Mac: its screen, and the user in front of it. */
export interface MacSide {
  started(processId: number): void
  /** Reports something that a real Electron would refuse, or an error that nothing has caught. */
  fault(what: string): void
  /** Opens the page of a window and returns when it has loaded. */
  openPage(window: number, options: PageOptions): Promise<void>
  closePage(window: number): void
  show(window: number, isSeen: boolean): void
  resize(window: number, width: number, height: number): void
  push(window: number, channel: string, args: unknown[]): void
  /**
   * Sends the answer to a request of a page, in the same way as `push`, so that both arrive in the order in which they were
   * sent.
   */
  answer(window: number, request: string, answer: Answer): void
  /** Asks the user a question. Returns the index of the pressed button. */
  ask(id: number, question: MessageBoxOptions): Promise<number>
  withdraw(id: number): void
  /** Lets the user choose files. Returns the paths; none if they cancel. */
  choose(dialog: OpenDialogOptions | SaveDialogOptions): Promise<string[]>
  openLink(url: string): Promise<void>
  /** Records what the application has done on the machine, such as "shell.openPath /tmp". */
  note(deed: string): void
  /** Passes the command line of a second start on to the running application. */
  passOn(processId: number, commandLine: string[]): void
}

export type Source = 'app' | 'autoUpdater' | 'nativeTheme' | 'powerMonitor'

/** The functions of the running application. */
export interface ApplicationSide {
  /** A page sends a request to the main process. */
  invoke(window: number, url: string, request: string, channel: string, args: unknown[]): void
  tell(window: number, url: string, channel: string, args: unknown[]): void
  navigated(window: number, url: string): void
  loaded(window: number): void
  logged(window: number, level: string, message: string): void
  /** A page tries to open a new window for this address. */
  openWindow(window: number, url: string): void
  /** Returns whether the application lets a page go to this address. */
  mayNavigate(window: number, url: string): boolean
  crash(window: number): void

  /** Presses a global shortcut. Returns false if it isn't registered. */
  press(keys: string): boolean
  /** Lets a module of Electron emit an event of the system, such as "lock-screen" of "powerMonitor". */
  happens(source: Source, event: string, ...details: unknown[]): void
  /** Clicks the last notification with this title. */
  clickNotification(title: string): boolean
  /** Refuses all notifications from now on, as macOS does for an application that may not show any. */
  refuseNotifications(): void
  setDark(isDark: boolean): void
  /** The labels in the menu bar. Those of each menu are in a list of their own behind its name. */
  menus(): unknown[]
  /** Clicks into a window with the right button. Returns the labels of the menu that has opened. */
  rightClick(window: number, clicked: Partial<ContextMenuParams>): unknown[]
  /** Chooses an item in the menu that has opened, or in the menu bar. Returns false if there is none that can be chosen. */
  choose(label: string): boolean
  /** Does to a window what the user can do with its buttons or a click into it. */
  handleWindow(window: number, action: 'close' | 'focus' | 'minimise' | 'fill screen'): void
}
