/*
 * Passes the requests for snaps and for the command palette to the functions that carry them out.
 * A snap action is plain text, while a palette action is an object that is rebuilt first, so that
 * only known kinds get through.
 */
import type { CaptureRequests, PaletteAction } from '../../../shared/contract/capture.ts'
import { record, text, trimmed } from '../../../shared/untrusted.ts'
import { handlePaletteAction, paletteSearch } from '../../capture/palette.ts'
import { handleSnapAction, startSnapCapture } from '../../capture/snap.ts'
import { hidePaletteWindow } from '../../windows/palette-window.ts'
import { getSnapPreview } from '../../windows/snap-window.ts'
import type { HandlersOf } from './handlers.ts'

export const captureHandlers: HandlersOf<CaptureRequests> = {
  'snap:start': startSnapCapture,
  'snap:info': getSnapPreview,
  'snap:action': (action) => handleSnapAction(text(action)),
  'palette:search': (query) => paletteSearch(text(query)),
  'palette:action': (action) => handlePaletteAction(readPaletteAction(action)),
  'palette:hide': hidePaletteWindow,
}

/** Reads an action of the command palette; null when it is unknown. */
function readPaletteAction(sent: unknown): PaletteAction | null {
  const { kind, query, wiki, relPath } = record(sent)
  // These kinds need no further data, so anything sent along is dropped: a 'snap' with a query
  // becomes just { kind: 'snap' }.
  if (kind === 'snap' || kind === 'clipboard') return { kind }
  if (kind === 'ask') return { kind, query: trimmed(query) }
  return kind === 'open' ? { kind, wiki: text(wiki), relPath: text(relPath) } : null
}
