// What the stand-in for Electron's module and the Mac of a test ask of each other.

import type { MessageBoxOptions, OpenDialogOptions, SaveDialogOptions } from 'electron'

export interface Answer {
  value?: unknown
  error?: string
}

export interface PageOptions {
  url: string
  /** What stands behind the "#" of the address, or "data:" for an address that holds its page. */
  route: string
  /** The file of the script that runs before those of the page. */
  preload: string
  isSeen: boolean
  /** What the page is told of it at first. */
  believesSeen: boolean
  width: number
  height: number
}

/** The Mac: its screen, and who sits in front of it. */
export interface MacSide {
  started(processId: number): void
  /** Something that a real Electron refuses, or an error that nobody has caught. */
  fault(what: string): void
  /** Comes back when the page has loaded. */
  openPage(window: number, options: PageOptions): Promise<void>
  closePage(window: number): void
  show(window: number, isSeen: boolean): void
  resize(window: number, width: number, height: number): void
  push(window: number, channel: string, args: unknown[]): void
  /** What the page has asked. It comes as pushes do, since it must not be overtaken by one that was sent later. */
  answer(window: number, request: string, answer: Answer): void
  /** The index of the pressed button. */
  ask(id: number, question: MessageBoxOptions): Promise<number>
  withdraw(id: number): void
  /** Paths; none when the person cancels. */
  choose(dialog: OpenDialogOptions | SaveDialogOptions): Promise<string[]>
  openLink(url: string): Promise<void>
  /** What else the application has done to the machine, such as "shell.openPath /tmp". */
  note(deed: string): void
  /** The application was started once more, and gives its command line to the one that runs. */
  passOn(processId: number, commandLine: string[]): void
}

export type Source = 'app' | 'autoUpdater' | 'nativeTheme' | 'powerMonitor'

/** The running application. */
export interface ApplicationSide {
  /** A page asks the main process. */
  invoke(window: number, url: string, request: string, channel: string, args: unknown[]): void
  tell(window: number, url: string, channel: string, args: unknown[]): void
  navigated(window: number, url: string): void
  loaded(window: number): void
  logged(window: number, level: string, message: string): void
  /** The page wants a window of its own for this address. */
  openWindow(window: number, url: string): void
  /** False when the page is kept from going there. */
  mayNavigate(window: number, url: string): boolean
  crash(window: number): void

  /** Presses the keys of a global shortcut; false when nobody has registered them. */
  press(keys: string): boolean
  /** Lets the system tell something, such as "lock-screen" of "powerMonitor". */
  happens(source: Source, event: string, ...details: unknown[]): void
  /** Clicks the last notification with this title. */
  clickNotification(title: string): boolean
  setDark(isDark: boolean): void
  /** Chooses "Quit" in the menu. */
  quit(): void
  /** What the person does to a window with its buttons, or with a click into it. */
  handleWindow(window: number, action: 'close' | 'focus' | 'minimise' | 'fill screen'): void
}
