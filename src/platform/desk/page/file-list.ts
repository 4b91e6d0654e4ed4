/*
 * Draws the entries of a folder as a listbox and keeps the set of those that are chosen. `show`
 * replaces the entries and empties the choice. Clicks, keys, typed letters and outside calls then
 * all end in the inner `choose`, which updates the set, marks the rows and calls `choiceChanged`.
 * Rows and entries are matched by position, so the children of the list must stay in the order of
 * `entries`.
 */
import { stampOf } from '../../../shared/dates/day-labels.ts'
import type { FolderEntry } from '../wire.ts'
import { element } from './element.ts'
import { say } from './words.ts'

/** Letters that are typed with shorter pauses belong to one name. */
const TYPING_MS = 800

interface Wishes {
  mayTakeMany: boolean
  mayChoose(entry: FolderEntry): boolean
  choiceChanged(): void
  /** The user has opened an entry, with a double click or a key. */
  open(entry: FolderEntry): void
  goUp(): void
}

export interface FileList {
  element: HTMLElement
  show(entries: FolderEntry[]): void
  chosen(): FolderEntry[]
  choose(name: string): void
}

/** A list of the entries of a folder, in which the user chooses with the pointer or the keyboard. */
export function createFileList(wishes: Wishes): FileList {
  let entries: FolderEntry[] = []
  let chosen = new Set<FolderEntry>()
  let typed = ''
  let typedAt = 0

  const list = element('div', {
    className: 'files',
    role: 'listbox',
    tabIndex: 0,
    ariaLabel: say({ en: 'Files', zh: '文件' }),
    ariaMultiSelectable: String(wishes.mayTakeMany),
    onkeydown: followKeys,
  })

  function rowOf(entry: FolderEntry, place: number): HTMLElement {
    return element(
      'div',
      {
        id: `file-${place}`,
        role: 'option',
        className: entry.isFolder ? 'folder' : 'file',
        ariaDisabled: String(!wishes.mayChoose(entry)),
        onclick: (event) => choose(entry, wishes.mayTakeMany && (event.metaKey || event.ctrlKey)),
        ondblclick: () => wishes.mayChoose(entry) && wishes.open(entry),
      },
      element('span', { className: 'name', title: entry.name }, entry.name),
      element('span', { className: 'changed' }, stampOf(entry.changedAt)),
      element('span', { className: 'size' }, entry.isFolder ? '' : sizeLabel(entry.size)),
    )
  }

  function choose(entry: FolderEntry | undefined, isAdded = false): void {
    if (!entry || !wishes.mayChoose(entry)) return
    const wasChosen = chosen.has(entry)
    // A plain choice replaces the earlier one, while an added one toggles: a second click with
    // Ctrl or Cmd takes the entry out again.
    if (!isAdded) chosen.clear()
    if (isAdded && wasChosen) chosen.delete(entry)
    else chosen.add(entry)
    entries.forEach((row, place) => {
      const line = list.children[place] as HTMLElement
      line.ariaSelected = String(chosen.has(row))
      if (row !== entry) return
      line.scrollIntoView({ block: 'nearest' })
      // The focus stays on the list, so this tells screen readers which entry to read.
      list.setAttribute('aria-activedescendant', line.id)
    })
    wishes.choiceChanged()
  }

  function followKeys(event: KeyboardEvent): void {
    if (event.metaKey || event.ctrlKey || event.altKey) return
    // The arrows skip entries that may not be chosen. With no choice `place` is -1, so both arrows
    // go to the first entry. Below the last one the index finds nothing, and `choose` ignores
    // that.
    const open = entries.filter(wishes.mayChoose)
    const place = open.findIndex((entry) => chosen.has(entry))
    const current = open[place]
    const places: Record<string, number> = {
      ArrowDown: place + 1,
      ArrowUp: Math.max(place - 1, 0),
      Home: 0,
      End: open.length - 1,
    }
    if (event.key in places) choose(open[places[event.key]!])
    else if (event.key === 'Enter' && current) wishes.open(current)
    else if (event.key === 'ArrowRight' && current?.isFolder) wishes.open(current)
    else if (event.key === 'ArrowLeft' || event.key === 'Backspace') wishes.goUp()
    else if (event.key.length === 1) chooseTyped(open, event)
    else return
    event.preventDefault()
  }

  function chooseTyped(open: FolderEntry[], { key, timeStamp }: KeyboardEvent): void {
    // "r" and then "e" within 800 ms look for "re"; after a longer pause, "e" starts a new name.
    typed = (timeStamp - typedAt < TYPING_MS ? typed : '') + key.toLowerCase()
    typedAt = timeStamp
    choose(open.find((entry) => entry.name.toLowerCase().startsWith(typed)))
  }

  return {
    element: list,
    chosen: () => [...chosen],
    choose: (name) => choose(entries.find((entry) => entry.name === name)),
    show(newEntries) {
      entries = newEntries
      chosen = new Set()
      // The ids of rows are only positions, so the old one would now point to a different entry.
      list.removeAttribute('aria-activedescendant')
      list.replaceChildren(...entries.map(rowOf))
      list.scrollTop = 0
      wishes.choiceChanged()
    },
  }
}

function sizeLabel(bytes: number): string {
  const units = ['B', 'KB', 'MB', 'GB', 'TB']
  // Each step is a factor of 1000: for 1,500,000 bytes the logarithm is about 6.2, which gives
  // step 2 and "1.5 MB". The lower limit of 1 keeps an empty file from giving minus infinity, so
  // it shows "0 B".
  const step = Math.min(Math.floor(Math.log10(Math.max(bytes, 1)) / 3), units.length - 1)
  const size = bytes / 1000 ** step
  return `${size.toFixed(step > 0 && size < 10 ? 1 : 0)} ${units[step]}`
}
