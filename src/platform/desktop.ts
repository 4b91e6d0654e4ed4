// The interface of everything that the core needs from a desktop. There are two implementations: Electron, and the desk, which
// shows the same windows in one browser page. The core imports only this file.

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
  /** The part of the display without the menu bar and the dock. */
  workArea: Rectangle
  scaleFactor: number
}

/** The levels from low to high. A window is above all windows of lower levels. */
export type WindowLevel = 'normal' | 'floating' | 'pop-up-menu' | 'screen-saver'

export interface WindowOptions {
  /** The route of the page, without "#"; empty for the main window. */
  route: string
  /** The query of the page's address, without "?". */
  query?: string
  title?: string
  width: number
  height: number
  x?: number
  y?: number
  minWidth?: number
  minHeight?: number
  /** Shows the window as soon as it is created. Otherwise it stays hidden until show() is called. */
  show?: boolean
  /** The window is a floating panel: it has no frame, appears on every space and isn't in the window list. */
  panel?: boolean
  frame?: boolean
  /** The window has no title bar, and its buttons are at this place inside the page. */
  windowButtons?: Point
  transparent?: boolean
  shadow?: boolean
  resizable?: boolean
  movable?: boolean
  minimizable?: boolean
  maximizable?: boolean
  fullscreenable?: boolean
  focusable?: boolean
  /** The click that activates the window also clicks what is under the pointer. */
  acceptFirstMouse?: boolean
  level?: WindowLevel
  background?: string
  /**
   * The markup of a transparent window that catches clicks beside the popover. It replaces the interface, and its bridge can only
   * hide the popover.
   */
  catcherPage?: string
}

export interface WindowEvents {
  /** The window is about to close. `prevent` keeps it open. */
  close: (event: { prevent(): void }) => void
  closed: () => void
  show: () => void
  hide: () => void
  focus: () => void
  blur: () => void
  /** The page begins to load, for the first time or again. */
  'load-start': () => void
  /** The page and its script have loaded. */
  'load-end': () => void
  /** The page has written an error to its console. */
  'console-error': (message: string) => void
  /** The process of the page has ended, for instance in a crash. */
  gone: (reason: string) => void
  /**
   * The page has tried to open a new window with this address. It never gets one, but the core may open the link in a browser.
   */
  'open-link': (url: string) => void
}

export interface DesktopWindow {
  readonly id: number
  title(): string
  isDestroyed(): boolean
  isVisible(): boolean
  isFocused(): boolean
  /** Whether the window fills a screen of its own, which would stay black if the window were hidden. */
  fillsScreen(): boolean
  bounds(): Rectangle
  setBounds(bounds: Partial<Rectangle>): void
  setBackground(color: string): void
  /** Shows the window, even if the user has minimised it, and gives it the focus. */
  show(): void
  /** Shows the window, even if the user has minimised it, without giving it the focus. */
  showInactive(): void
  hide(): void
  focus(): void
  moveToTop(): void
  /** Closes the window, unless one of its "close" listeners prevents that. */
  close(): void
  /** Closes the window in any case. */
  destroy(): void
  isLoading(): boolean
  /** Lets clicks pass through to what is below the window. The page still gets the movements of the pointer. */
  setClickThrough(through: boolean): void
  /** Pushes an event to the window's page. Does nothing if the window is destroyed. */
  send(channel: string, ...payload: unknown[]): void
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): () => void
  /** Removes all listeners of "close" and "closed", so that none runs when the window is closed next. */
  forgetCloseListeners(): void
}

/** The page that made a request or sent a message. */
export interface AskingPage {
  /** The address of the frame that made the request; empty if unknown. */
  url: string
  /** The window of the page; null if it is gone. */
  window: DesktopWindow | null
  /** Pushes an event to this page only. Does nothing if the page is gone. */
  send(channel: string, ...payload: unknown[]): void
}

export interface FileFilter {
  name: string
  /** The file extensions without dots; "*" allows every file. */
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
  /** Called if the system doesn't show the notice, for instance because the user has not allowed any. */
  onRefused?: () => void
}

export interface Copied {
  text: string
  /** The copied picture as PNG bytes; null if there is none. */
  image: Uint8Array | null
}

export type PictureType = 'image/png' | 'image/jpeg'

export interface UpdateEvents {
  /** The version is absent if it isn't known yet. */
  available: (version?: string) => void
  downloaded: (version?: string) => void
  staged: () => void
  'quit-for-update': () => void
  failed: (error: Error) => void
}

/** Updates of the application. An update is downloaded, verified and prepared ("staged") automatically. */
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
  /** The application is about to quit. The listeners run in the order in which they were registered. */
  'before-quit': (attempt: QuitAttempt) => void
  'will-quit': () => void
  quit: (exitCode: number) => void
  /** The user has opened a link with the application's scheme. */
  'open-url': (url: string) => void
  /** The application was started a second time. This instance gets the command line of the other. */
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
    /** Whether this is an installed build, and not one that runs from its sources. */
    readonly isPackaged: boolean
    /** The folder with the programs and data that belong to a build. */
    readonly resourcesFolder: string
    readonly applicationFolder: string
    /** The folder into which the user's browser saves files. */
    downloadsFolder(): string
    readonly executable: string
    locale(): string
    isReady(): boolean
    whenReady(): Promise<void>
    /** Returns false if another instance is already running. */
    takeSingleInstanceLock(): boolean
    releaseSingleInstanceLock(): void
    isInApplicationsFolder(): boolean
    registerLinkScheme(scheme: string): void
    setDockIcon(path: string): void
    /** Null if this is unknown. */
    isDockIconVisible(): boolean | null
    showDockIcon(): void
    quit(): void
    /** Ends the application at once, without the events for quitting. */
    exit(code: number): void
    /** Starts the application again once this instance has ended. */
    relaunch(): void
  }
  on<E extends keyof DesktopEvents>(event: E, listener: DesktopEvents[E]): () => void

  readonly windows: {
    create(options: WindowOptions): DesktopWindow
    /** All windows that aren't destroyed. */
    all(): DesktopWindow[]
  }
  readonly requests: {
    /** Sets the handler of a channel. If the handler throws an error, the page gets the error's message. */
    handle(channel: string, handler: (page: AskingPage, args: unknown[]) => unknown): void
    /** Listens to messages of pages that need no answer. */
    onMessage(channel: string, listener: (page: AskingPage) => void): void
    /** Sets the function that decides whether a page may go to another address. */
    guardNavigation(isAllowed: (url: string) => boolean): void
    /** The address of the interface's folder, which ends with "/". All pages of the interface are below it. */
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
    /**
     * Returns false if the system or another application uses these keys. `does` returns the label in a menu, for
     * shortcuts that belong in one.
     */
    register(keys: string, action: () => void, does?: () => string): boolean
    isRegistered(keys: string): boolean
    unregister(keys: string): void
    unregisterAll(): void
    /** To be called when the labels in the menu have to be read again. */
    labelsChanged(): void
  }
  readonly open: {
    /** Opens a link in the application that the user has for it. */
    link(url: string): Promise<void>
    /** Opens a file or folder. Returns the error text of the system; empty if there was no error. */
    path(path: string): Promise<string>
    /** Shows a file in the file browser. */
    reveal(path: string): void
  }
  readonly dialogs: {
    /**
     * Returns the index of the pressed button, or `cancelButton` if the dialog was dismissed. When `withdrawn` is aborted, the
     * dialog closes as if the user had dismissed it.
     */
    ask(question: Question, withdrawn?: AbortSignal): Promise<number>
    /**
     * Sets the function that opens a window for a question when the user has closed all windows. On a Mac, a question without a
     * window would stop the whole application.
     */
    openParentWith(open: () => DesktopWindow): void
    /** Returns the chosen paths; none if the user cancels. */
    openFiles(options: {
      title: string
      filters?: FileFilter[]
      multiple?: boolean
      folders?: boolean
      mayCreateFolder?: boolean
      button?: string
      /** The window that the dialog belongs to, if any. */
      parent?: DesktopWindow | null
    }): Promise<string[]>
    /** Returns the chosen path; null if the user cancels. */
    saveFile(options: {
      title?: string
      name: string
      /** The folder that is shown first. If absent, it is the one that was used last. */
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
    /** Reads what the user has copied. A browser may ask them for permission, so call this only when the user expects it. */
    read(): Promise<Copied>
    /**
     * Puts a text on the clipboard for one paste. Returns a function that restores everything that was there before, in all
     * formats, unless something else was copied meanwhile.
     */
    lendText(text: string): Promise<() => Promise<void>>
    /** Copies a picture, given as PNG bytes. */
    writeImage(png: Uint8Array): Promise<void>
  }
  readonly pictures: {
    /** Whether the application has the permission to take pictures of the screen. With `prompt`, the user is asked for it. */
    mayTake(prompt: boolean): Promise<boolean>
    /** Takes a picture of the part of the screen that the user chooses, as PNG. Returns null if they cancel. */
    take(): Promise<Uint8Array | null>
    /** Makes a picture smaller if it is wider than `maxWidth`. Returns a data URL, or null if the picture can't be read. */
    scale(picture: Uint8Array, maxWidth: number, type: PictureType): Promise<string | null>
  }
  /** Encrypts texts so that only this application on this machine can read them. */
  readonly keychain: {
    isAvailable(): boolean
    seal(text: string): Uint8Array
    unseal(sealed: Uint8Array): string
  }
  readonly power: {
    /** Keeps the machine awake until the returned function is called. */
    keepAwake(): () => void
    idleSeconds(): number
    /** Returns false only if the system knows that there is no network. */
    isOnline(): boolean
  }
  /**
   * Works like `fetch`, but sends the request through a proxy, given by its address. If this is empty, the proxy is the one that
   * the system has set.
   */
  fetchThrough(proxy: string, url: string, init?: RequestInit): Promise<Response>
  /**
   * Whether the application has the permission to read and control other applications. With `prompt`, the system asks the user
   * for it.
   */
  isTrustedForAccessibility(prompt: boolean): boolean
  readonly updates: UpdateFacility
}

/** The desktop that the core uses. It is set once, before any code of the core runs. */
export let desktop: Desktop

export function useDesktop(chosen: Desktop): void {
  desktop = chosen
}
