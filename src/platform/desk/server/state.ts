/*
 * Turns the core's live windows, dialogs and notices into plain data for the desk's page. Windows
 * are asked through their methods at each call, so the result holds what they answer at that
 * moment. The order of each list is kept, and nothing is stored here.
 */
import type { OpenDialog } from '../dialogs.ts'
import type { OpenNotice } from '../notifications.ts'
import type { DeskWindow } from '../windows.ts'
import type { DeskState, DialogView, WindowView } from '../wire.ts'

interface DeskContent extends Pick<DeskState, 'shortcuts' | 'keepsAwake' | 'language'> {
  windows: DeskWindow[]
  dialogs: OpenDialog[]
  notices: OpenNotice[]
}

/** The state that the desk's page draws. Functions and other things that can't be sent are left out. */
export function describeState({ windows, dialogs, notices, ...rest }: DeskContent): DeskState {
  return {
    windows: windows.map(describeWindow),
    dialogs: dialogs.map(describeDialog),
    notices: notices.map(({ id, title, body, link }) => ({ id, title, body, link })),
    ...rest,
  }
}

function describeWindow(window: DeskWindow): WindowView {
  // The markup stays out of the state. The page learns only that there is one, through isCatcher,
  // and the server sends it under an address of its own.
  const { catcherPage, ...options } = window.options
  return {
    id: window.id,
    options,
    isCatcher: catcherPage !== undefined,
    bounds: window.bounds(),
    isUnplaced: window.isUnplaced(),
    background: window.background(),
    isVisible: window.isVisible(),
    isMinimised: window.isMinimised(),
    isFocused: window.isFocused(),
    takesClicks: window.takesClicks(),
  }
}

function describeDialog(dialog: OpenDialog): DialogView {
  const { id, kind } = dialog
  if (kind === 'question') return { id, kind, question: dialog.question }
  if (kind === 'save') {
    // The parent is taken out by name, so any other option of a dialog reaches the page.
    const { parent: _, ...options } = dialog.options
    return { id, kind, ...options }
  }
  // Only dialogs of the kind "open" are left here.
  const { parent: _, ...options } = dialog.options
  return { id, kind, ...options }
}
