// The messages between the core and the desk's page, which use one socket.

import type { InterfaceLanguage, Texts } from '../../shared/interface-language.ts'
import type { FileFilter, PictureType, Point, Question, Rectangle, WindowOptions } from '../desktop.ts'

export interface WindowView {
  id: number
  options: Omit<WindowOptions, 'catcherPage'>
  /** The window shows its own markup instead of the interface: it is transparent and catches clicks beside the popover. */
  isCatcher: boolean
  bounds: Rectangle
  /** Neither the core nor the user has given the window a place, so it is where there is room. */
  isUnplaced: boolean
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

/** The largest allowed message of a page. The largest that occurs, a picture in a note, is half as large. */
export const MESSAGE_BYTES = 32 * 1024 * 1024

/** The name under which the browser stores the key of the link. */
export const KEPT_KEY = 'desk-key'

/** A keyboard shortcut that works in all windows. `does` is its label in the menu; empty if the menu doesn't show it. */
export interface Shortcut {
  keys: string
  does: string
}

/** Everything that the desk's page draws. After each change the whole state is sent. */
export interface DeskState {
  /** The windows from back to front. */
  windows: WindowView[]
  dialogs: DialogView[]
  notices: NoticeView[]
  shortcuts: Shortcut[]
  keepsAwake: boolean
  language: InterfaceLanguage
}

/** JSON has no `undefined`, so the places of such arguments are sent in `absent`. */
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

/** What the desk's page does for the core because only a browser can. */
export type Errand =
  | { kind: 'open-link'; url: string }
  | { kind: 'write-text'; text: string }
  | { kind: 'read-text'; mayAsk?: boolean }
  | { kind: 'read-image' }
  /** `png` has the bytes of the picture in base64. */
  | { kind: 'write-image'; png: string }
  /** Types a text into the focused field. The result is "nowhere" if there is no such field. */
  | { kind: 'paste'; text: string }
  | { kind: 'take-picture' }
  /** `url` is a data URL. */
  | { kind: 'scale-picture'; url: string; maxWidth: number; type: PictureType }

/** A message to the desk's page. */
export type DeskMessage =
  /** `heardFocusChanges` is the last number of focus changes that the page has reported to the core. */
  | { kind: 'state'; state: DeskState; heardFocusChanges: number }
  | { kind: 'errand'; errand: number; task: Errand }
  | { kind: 'go'; page: number; url: string }

/** A message to the page of a window, in its frame. */
export type PageMessage =
  | ({ kind: 'event'; channel: string } & Arguments)
  | { kind: 'answer'; call: number; value?: unknown }
  | { kind: 'failure'; call: number; message: string }

/** A message from the desk's page. `page` is the number of a window's page, which is new each time the page is loaded. */
export type Report =
  | ({ kind: 'ask'; page: number; call: number; channel: string } & Arguments)
  | { kind: 'tell'; page: number; channel: string }
  | { kind: 'page-opened'; page: number; window: number }
  | { kind: 'page-finished'; page: number }
  | { kind: 'page-error'; page: number; message: string }
  | { kind: 'page-link'; page: number; url: string }
  | { kind: 'page-leaving'; page: number; url: string }
  /** The user has moved the focus to a window, or with 0 to none. `focusChanges` counts how often they did so. */
  | { kind: 'focus'; window: number; focusChanges: number }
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
  /** `key` is the name of a modifier key, or "other" for anything else that was pressed while such a key was held. */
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
  /** The name of the file whose path was asked for. */
  chosen?: string
}

/** What the file dialog gets when it asks for a folder. */
export type FolderAnswer = FolderView | { refusal: Texts }
