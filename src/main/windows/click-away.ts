// Notices when the mouse is pressed outside the popover. A small program watches the mouse for that. If the popover
// simply hid when it loses the focus, it would also hide when the user reaches for the menu-bar icon.

import { desktop, type Rectangle } from '../../platform/desktop.ts'
import { findHelperProgram, type HelperProcess, startHelperProgram } from '../foundation/helper-program.ts'
import { contains } from './window-places.ts'

export interface ClickAwayWatch {
  /** Returns null while the popover is hidden. */
  getPopoverBounds(): Rectangle | null
  getTrayBounds(): Rectangle | null
  onClickAway(): void
  /** Called when the program that watches the mouse has ended or failed to start. */
  onMonitorLost(): void
}

const TRAY_MARGIN = 4

let watch: ClickAwayWatch | null = null
let monitor: HelperProcess | null = null
let unfinishedLine = ''

/**
 * Returns whether the program that watches the mouse is running. Otherwise the caller has to notice clicks in another
 * way.
 */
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
  // A press on the menu-bar icon isn't handled here, since the icon itself toggles the popover with a link.
  if (contains(popover, pointer) || (tray && contains(tray, pointer, TRAY_MARGIN))) return
  watch.onClickAway()
}
