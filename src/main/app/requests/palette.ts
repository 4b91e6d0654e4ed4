/*
 * Serves the command palette: it searches, carries out the chosen action and hides the window. An
 * action is first narrowed to one of the known kinds by `readPaletteAction`; `handlePaletteAction`
 * has to cope with the null that stands for others.
 */
import type { PaletteAction, PaletteRequests } from '../../../shared/contract/palette.ts'
import { record, text, trimmed } from '../../../shared/untrusted.ts'
import { handlePaletteAction, paletteSearch } from '../../capture/palette.ts'
import { hidePaletteWindow } from '../../windows/palette-window.ts'
import type { HandlersOf } from './handlers.ts'

export const paletteHandlers: HandlersOf<PaletteRequests> = {
  'palette:search': (query) => paletteSearch(text(query)),
  'palette:action': (action) => handlePaletteAction(readPaletteAction(action)),
  'palette:hide': hidePaletteWindow,
}

/** Reads an action of the command palette; null when it is unknown. */
function readPaletteAction(sent: unknown): PaletteAction | null {
  const { kind, query, wiki, relPath } = record(sent)
  // Each kind keeps just its own fields, so a `snap` sent with a `query` arrives without it.
  if (kind === 'snap' || kind === 'clipboard') return { kind }
  if (kind === 'ask') return { kind, query: trimmed(query) }
  return kind === 'open' ? { kind, wiki: text(wiki), relPath: text(relPath) } : null
}
