// What the core needs of a desktop. It has two implementations: Electron, and the desk, which shows the same
// windows in one browser page. The core imports this file only.

export interface Point {
  x: number
  y: number
}

export interface Rectangle extends Point {
  width: number
  height: number
}

export interface Display {
  id: number
  bounds: Rectangle
  /** The part that the menu bar and the dock leave free. */
  workArea: Rectangle
  scaleFactor: number
}

/** From low to high: a window of a higher level lies above every window of a lower one. */
export type WindowLevel = 'normal' | 'floating' | 'pop-up-menu' | 'screen-saver'

export interface WindowOptions {
  /** The route of the page, without "#"; empty for the main window. */
  route: string
  /** What else the page finds in its address, without "?". */
  query?: string
  title?: string
  width: number
  height: number
  x?: number
  y?: number
  minWidth?: number
  minHeight?: number
  /** Shown as soon as it exists; otherwise it waits for show(). */
  show?: boolean
  /** A floating panel: no frame, on every space, out of the window list. */
  panel?: boolean
  frame?: boolean
  /** The window's own buttons stand inside the page at this place, and there is no title bar. */
  windowButtons?: Point
  transparent?: boolean
  shadow?: boolean
  resizable?: boolean
  movable?: boolean
  minimizable?: boolean
  maximizable?: boolean
  fullscreenable?: boolean
  focusable?: boolean
  /** The first press on the inactive window already counts as a click. */
  acceptFirstMouse?: boolean
  level?: WindowLevel
  background?: string
  /** A page of our own markup instead of the interface: it gets a bridge that can do nothing but hide the popover. */
  catcherPage?: string
}

export interface WindowEvents {
  /** Before a close that the user or the core asked for; `prevent` keeps the window. */
  close: (event: { prevent(): void }) => void
  closed: () => void
  show: () => void
  hide: () => void
  focus: () => void
  blur: () => void
  /** The page begins to load: the first load and every reload. */
  'load-start': () => void
  /** The page and its script have loaded. */
  'load-end': () => void
  /** A console line of the page at error level. */
  'console-error': (message: string) => void
  /** The page's process ended. */
  gone: (reason: string) => void
  /** The page asked for a new window, which it never gets; the address may be handed to the browser. */
  'open-link': (url: string) => void
}

export interface DesktopWindow {
  readonly id: number
  title(): string
  isDestroyed(): boolean
  isVisible(): boolean
  isFocused(): boolean
  /** It has a screen of its own, which stays black when the window is hidden. */
  fillsScreen(): boolean
  bounds(): Rectangle
  setBounds(bounds: Partial<Rectangle>): void
  setBackground(color: string): void
  /** Also brings back a window that the user has minimised, as showInactive() does. */
  show(): void
  /** Shows the window without taking the focus. */
  showInactive(): void
  hide(): void
  focus(): void
  moveToTop(): void
  /** Asks the window to close: its close listeners may keep it. */
  close(): void
  /** Ends the window without asking anybody. */
  destroy(): void
  isLoading(): boolean
  /** Lets clicks pass through to what lies below; the page still hears the pointer move. */
  setClickThrough(through: boolean): void
  /** Pushes one event to the window's page; a destroyed window drops it. */
  send(channel: string, ...payload: unknown[]): void
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): () => void
  /** Takes away every close and closed listener, so that a following close runs none. */
  forgetCloseListeners(): void
}

/** The page that made a request or sent a message. */
export interface AskingPage {
  /** The address of the frame that asked; empty when it has none. */
  url: string
  /** The window that holds the page; null when it is gone. */
  window: DesktopWindow | null
  /** Answers the asking page alone; a page that is gone drops it. */
  send(channel: string, ...payload: unknown[]): void
}

export interface FileFilter {
  name: string
  /** Without dots; "*" for every file. */
  extensions: string[]
}

export interface Question {
  message: string
  detail?: string
  buttons: string[]
  defaultButton?: number
  cancelButton?: number
  kind?: 'question' | 'info' | 'warning' | 'error'
}

export interface Notice {
  title: string
  body: string
  onClick?: () => void
}

export interface Copied {
  text: string
  /** PNG bytes; null when no picture was copied. */
  image: Uint8Array | null
}

export type PictureType = 'image/png' | 'image/jpeg'

export interface UpdateEvents {
  /** Without the version where the facility doesn't know it. */
  available: (version?: string) => void
  downloaded: (version?: string) => void
  staged: () => void
  'quit-for-update': () => void
  failed: (error: Error) => void
}

/** Staged application updates: the facility verifies and downloads an update by itself. */
export interface UpdateFacility {
  check(): Promise<void>
  quitAndInstall(): void
  on<E extends keyof UpdateEvents>(event: E, listener: UpdateEvents[E]): () => void
}

export interface QuitAttempt {
  readonly prevented: boolean
  prevent(): void
}

export interface DesktopEvents {
  /** Listeners run in the order of their registration. */
  'before-quit': (attempt: QuitAttempt) => void
  'will-quit': () => void
  quit: (exitCode: number) => void
  /** The system hands over a link of the application's scheme. */
  'open-url': (url: string) => void
  /** The application was started once more; this instance gets the command line of the other. */
  'second-instance': (commandLine: string[]) => void
  /** The user clicked the dock icon or switched to the application. */
  activate: () => void
  'all-windows-closed': () => void
  'window-focus': (window: DesktopWindow) => void
  'appearance-changed': () => void
  suspend: () => void
  resume: () => void
  'screen-locked': () => void
  'screen-unlocked': () => void
}

export interface Desktop {
  readonly application: {
    readonly version: string
    /** An installed build, as opposed to one that runs from its sources. */
    readonly isPackaged: boolean
    /** The folder of the programs and data that a build carries beside its code. */
    readonly resourcesFolder: string
    readonly applicationFolder: string
    readonly executable: string
    locale(): string
    isReady(): boolean
    whenReady(): Promise<void>
    /** False when another instance holds the lock. */
    takeSingleInstanceLock(): boolean
    releaseSingleInstanceLock(): void
    isInApplicationsFolder(): boolean
    registerLinkScheme(scheme: string): void
    setDockIcon(path: string): void
    /** Null when the dock cannot be asked. */
    isDockIconVisible(): boolean | null
    showDockIcon(): void
    quit(): void
    /** Ends at once, without the quit events. */
    exit(code: number): void
    /** Starts the application again once this instance has ended. */
    relaunch(): void
  }
  on<E extends keyof DesktopEvents>(event: E, listener: DesktopEvents[E]): () => void

  readonly windows: {
    create(options: WindowOptions): DesktopWindow
    /** Every window that is not destroyed. */
    all(): DesktopWindow[]
  }
  readonly requests: {
    /** One asynchronous handler a channel; what it throws rejects the page's promise with the message. */
    handle(channel: string, handler: (page: AskingPage, args: unknown[]) => unknown): void
    /** A one-way message of a page. */
    onMessage(channel: string, listener: (page: AskingPage) => void): void
    /** Decides about every attempt of a page to go to another address. */
    guardNavigation(isAllowed: (url: string) => boolean): void
    /** Addresses under it are pages of the interface; it ends with "/". */
    readonly pagesAddress: string
  }

  readonly screen: {
    primary(): Display
    all(): Display[]
    nearest(point: Point): Display
    pointer(): Point
    isDark(): boolean
  }
  readonly shortcuts: {
    /** False when the system or another application keeps the keys. `does` says it in a menu, if they belong in one. */
    register(keys: string, action: () => void, does?: string): boolean
    isRegistered(keys: string): boolean
    unregister(keys: string): void
    unregisterAll(): void
  }
  readonly open: {
    /** Opens an address in the user's application for it. */
    link(url: string): Promise<void>
    /** Opens a file or folder; gives the system's error text, or an empty text. */
    path(path: string): Promise<string>
    /** Shows a file in the file browser. */
    reveal(path: string): void
  }
  readonly dialogs: {
    /** The index of the pressed button; a dismissed dialog gives `cancelButton`. */
    ask(question: Question): Promise<number>
    /** The chosen paths, none when cancelled. */
    openFiles(options: {
      title: string
      filters?: FileFilter[]
      multiple?: boolean
      folders?: boolean
      mayCreateFolder?: boolean
      button?: string
      /** The window it belongs to; the dialog stands alone without one. */
      parent?: DesktopWindow | null
    }): Promise<string[]>
    /** The chosen path, null when cancelled. */
    saveFile(options: {
      title?: string
      name: string
      /** Where the dialog begins; it begins in the last folder without one. */
      folder?: string
      filters?: FileFilter[]
      parent?: DesktopWindow | null
    }): Promise<string | null>
  }
  readonly notifications: {
    isSupported(): boolean
    show(notice: Notice): void
  }
  readonly clipboard: {
    writeText(text: string): Promise<void>
    readText(): Promise<string>
    /** What the user has copied, for somebody who has just asked for it: a browser may ask them back. */
    read(): Promise<Copied>
    /**
     * Puts a text there for one paste. The answered function gives back all that was there before, in every format,
     * unless something else was copied meanwhile.
     */
    lendText(text: string): Promise<() => Promise<void>>
    /** PNG bytes. */
    writeImage(png: Uint8Array): Promise<void>
  }
  readonly pictures: {
    /** Whether the system shows the application more of the screen than its wallpaper; `prompt` asks it to. */
    mayTake(prompt: boolean): Promise<boolean>
    /** A picture of the part of the screen that the user chooses, as PNG; null when they choose none. */
    take(): Promise<Uint8Array | null>
    /** A data URL of the picture, made smaller when it is wider than that; null when it can't be read. */
    scale(picture: Uint8Array, maxWidth: number, type: PictureType): Promise<string | null>
  }
  /** Seals texts so that only this application on this machine can read them. */
  readonly keychain: {
    isAvailable(): boolean
    seal(text: string): Uint8Array
    unseal(sealed: Uint8Array): string
  }
  readonly power: {
    /** Keeps the machine awake until the returned function is called. */
    keepAwake(): () => void
    idleSeconds(): number
    /** False only when the system knows that it has no network. */
    isOnline(): boolean
  }
  /** Whether the system trusts the application to read and drive others; `prompt` lets it ask the user. */
  isTrustedForAccessibility(prompt: boolean): boolean
  readonly updates: UpdateFacility
}

/** The desktop that this process runs on. Set once, before anything of the core runs. */
export let desktop: Desktop

export function useDesktop(chosen: Desktop): void {
  desktop = chosen
}
