// What this process and the desk's page say to each other over their one socket.

import type { FileFilter, PictureType, Point, Question, Rectangle, WindowOptions } from '../../desktop.ts'

export interface WindowView {
  id: number
  options: Omit<WindowOptions, 'catcherPage'>
  /** A page of the core's own markup instead of the interface. */
  isCatcher: boolean
  bounds: Rectangle
  background: string
  isVisible: boolean
  isMinimised: boolean
  isFocused: boolean
  takesClicks: boolean
}

export type DialogView =
  | { id: number; kind: 'question'; question: Question }
  | {
      id: number
      kind: 'open'
      title: string
      button?: string
      filters?: FileFilter[]
      multiple?: boolean
      folders?: boolean
      mayCreateFolder?: boolean
    }
  | { id: number; kind: 'save'; title?: string; name: string; folder?: string; filters?: FileFilter[] }

export interface NoticeView {
  id: number
  title: string
  body: string
  link?: string
}

/** The largest message of a page: twice the largest that there is, a picture in a note. */
export const MESSAGE_BYTES = 32 * 1024 * 1024

/** Under this name the page's storage keeps the key of the link. */
export const KEPT_KEY = 'desk-key'

/** Keys that the application hears everywhere, and what they do; empty for those that no menu shows. */
export interface Shortcut {
  keys: string
  does: string
}

/** Everything that the page draws; it is sent whole after each change. */
export interface DeskState {
  /** From back to front. */
  windows: WindowView[]
  dialogs: DialogView[]
  notices: NoticeView[]
  shortcuts: Shortcut[]
  keepsAwake: boolean
}

/** JSON has no absent value: the places of absent arguments travel beside the list. */
export interface Arguments {
  args: unknown[]
  absent?: number[]
}

export function packArguments(args: unknown[]): Arguments {
  const absent = args.flatMap((value, place) => (value === undefined ? [place] : []))
  return absent.length > 0 ? { args, absent } : { args }
}

export function unpackArguments({ args, absent = [] }: Arguments): unknown[] {
  return absent.length > 0 ? args.map((value, place) => (absent.includes(place) ? undefined : value)) : args
}

/** What the desk's page does for the process, because only a browser can. */
export type Errand =
  | { kind: 'open-link'; url: string }
  | { kind: 'write-text'; text: string }
  | { kind: 'read-text'; mayAsk?: boolean }
  | { kind: 'read-image' }
  /** PNG bytes in base64. */
  | { kind: 'write-image'; png: string }
  /** Types a text into what has the focus; "nowhere" when that takes none. */
  | { kind: 'paste'; text: string }
  | { kind: 'take-picture' }
  /** The address is that of a picture in itself. */
  | { kind: 'scale-picture'; url: string; maxWidth: number; type: PictureType }

/** To the desk's page. */
export type DeskMessage =
  /** `heardTurn` is the last turn of the focus that this process has heard of. */
  | { kind: 'state'; state: DeskState; heardTurn: number }
  | { kind: 'errand'; errand: number; task: Errand }
  | { kind: 'go'; page: number; url: string }

/** To the page in a frame. */
export type PageMessage =
  | ({ kind: 'event'; channel: string } & Arguments)
  | { kind: 'answer'; call: number; value?: unknown }
  | { kind: 'failure'; call: number; message: string }

/** From the desk's page. Pages in frames are known by a number that is new at each load. */
export type Report =
  | ({ kind: 'ask'; page: number; call: number; channel: string } & Arguments)
  | { kind: 'tell'; page: number; channel: string }
  | { kind: 'page-opened'; page: number; window: number }
  | { kind: 'page-finished'; page: number }
  | { kind: 'page-error'; page: number; message: string }
  | { kind: 'page-link'; page: number; url: string }
  | { kind: 'page-leaving'; page: number; url: string }
  /** Window 0 is the desk itself. The page counts the turns that the focus takes there. */
  | { kind: 'focus'; window: number; turn: number }
  | ({ kind: 'place'; window: number } & Rectangle)
  | { kind: 'window-button'; window: number; button: 'close' | 'minimise' | 'zoom' | 'show' }
  | {
      kind: 'surroundings'
      width: number
      height: number
      scaleFactor: number
      isDark: boolean
      isOnline: boolean
    }
  | ({ kind: 'input' } & Point)
  | { kind: 'shortcut'; keys: string }
  /** A modifier key by its name, or "other" for anything else that was pressed while one was held. */
  | { kind: 'key'; key: string; isDown: boolean }
  | ({ kind: 'menu-bar-icon' } & Rectangle)
  | { kind: 'activate' }
  | { kind: 'quit' }
  | { kind: 'dialog'; dialog: number; answer: number | string | string[] | null }
  | { kind: 'notice'; notice: number; isClicked: boolean }
  | { kind: 'errand-done'; errand: number; result: string | null }
  | { kind: 'errand-failed'; errand: number; message: string }
  | { kind: 'copied'; text: string }

export interface FolderEntry {
  name: string
  isFolder: boolean
  size: number
  changedAt: number
}

export interface FolderView {
  path: string
  parent: string | null
  home: string
  entries: FolderEntry[]
}
