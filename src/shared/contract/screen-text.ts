// The text on the screen that is read during a recording.

/** How the text on the screen is read during a recording. */
export interface ScreenTextState {
  sessionId: string
  on: boolean
  /** How often the screen was read. */
  frames: number
  /** How many lines of text were kept. */
  lines: number
  /** The title of the window that is read, or the name of its application. */
  window?: string
  /** The front window was read, because no meeting application was on screen. */
  frontWindow?: boolean
  /** The user allows the front window to be read in this meeting. */
  allowFront?: boolean
  /** The last time, there was no window to read. */
  idle?: boolean
  /** So far, reading the screen has always taken too long. */
  warming?: boolean
  /** A sentence for the user. */
  error?: string
  lastAt?: string
  needsPermission?: boolean
}

export interface ScreenTextRequests {
  'screenText:state': (id: string) => ScreenTextState
  'screenText:set': (id: string, on: boolean) => ScreenTextState
  /** Asks the user for the permission to read the screen, and begins once they have granted it. */
  'screenText:allow': (id: string) => ScreenTextState
  /** Allows the front window to be read while no meeting application is on screen. */
  'screenText:front': (id: string, allow: boolean) => ScreenTextState
}

export interface ScreenTextEvents {
  'screenText:state': [state: ScreenTextState]
}
