// Notices a press of the mouse anywhere outside the popover. A small program watches the mouse, because a panel that
// hides when it loses the focus would also hide when the user reaches for the menu-bar icon.

import { desktop, type Rectangle } from '../../platform/desktop.ts'
import { findHelperProgram, type HelperProcess, startHelperProgram } from '../foundation/helper-program.ts'
import { contains } from './window-places.ts'

export interface ClickAwayWatch {
  /** Null while the popover is hidden. */
  getPopoverBounds(): Rectangle | null
  getTrayBounds(): Rectangle | null
  onClickAway(): void
  /** The watching program could not start or ended. */
  onMonitorLost(): void
}

const TRAY_MARGIN = 4

let watch: ClickAwayWatch | null = null
let monitor: HelperProcess | null = null
let unfinishedLine = ''

/** Tells whether the watch runs; without its program the caller catches clicks in another way. */
export function startPopoverClickAwayMonitor(options: ClickAwayWatch): boolean {
  watch = options
  if (process.platform !== 'darwin') return false
  if (monitor) return true
  const program = findHelperProgram('OmbrelClickAwayMonitor')
  if (!program) return false

  const started = startHelperProgram(program)
  if (!started) return false
  monitor = started
  started.stdout.on('data', (chunk: string) => {
    if (started === monitor) readLines(chunk)
  })
  const lost = () => {
    if (started !== monitor) return
    monitor = null
    unfinishedLine = ''
    watch?.onMonitorLost()
  }
  started.on('error', lost)
  started.on('exit', lost)
  return true
}

export function stopPopoverClickAwayMonitor(): void {
  const running = monitor
  watch = null
  monitor = null
  unfinishedLine = ''
  running?.kill()
}

function readLines(chunk: string): void {
  const lines = (unfinishedLine + chunk).split('\n')
  unfinishedLine = lines.pop() ?? ''
  for (const line of lines) if (line.trim() === 'mouseDown') hideWhenOutside()
}

function hideWhenOutside(): void {
  const popover = watch?.getPopoverBounds()
  if (!watch || !popover) return
  const pointer = desktop.screen.pointer()
  const tray = watch.getTrayBounds()
  // A press on the icon toggles the popover through the icon's own link.
  if (contains(popover, pointer) || (tray && contains(tray, pointer, TRAY_MARGIN))) return
  watch.onClickAway()
}
