// The command palette is a small search window that the user can open over any application. This module finds pages for
// it and carries out what the user chooses.

import type { PaletteAction, PaletteResult } from '../../shared/contract/palette.ts'
import { textIn } from '../../shared/interface-language.ts'
import { isSearchable } from '../../shared/words/searchable.ts'
import { resolveUiLanguage } from '../foundation/settings.ts'
import { notify } from '../foundation/system/notify.ts'
import { reasonForUser } from '../foundation/system-errors.ts'
import { searchWikiPages } from '../search/wiki-search.ts'
import { isSignedOut } from '../service/local-service.ts'
import { focusMainWindow, sendToMainWindow } from '../windows/main-window.ts'
import { hidePaletteWindow } from '../windows/palette-window.ts'
import { saveClipboard } from './save-clipboard.ts'
import { SIGN_IN_TO_ASK, startSnapCapture } from './snap.ts'

const MAX_RESULTS = 8
const MAX_NEAR = 3

export async function paletteSearch(typed: string): Promise<PaletteResult[]> {
  const query = typed.trim()
  if (!isSearchable(query)) return []
  const hits = await searchWikiPages(query)
  // For any text, some pages are the nearest in meaning, even if they have nothing to do with it. So only a few are
  // shown.
  const near = hits.filter((hit) => hit.isOnlyNear).slice(0, MAX_NEAR)
  return hits
    .filter((hit) => !hit.isOnlyNear || near.includes(hit))
    .slice(0, MAX_RESULTS)
    .map(({ wiki, relPath, title, section, snippet }) => ({ wiki, relPath, title, section, snippet }))
}

export async function handlePaletteAction(action: PaletteAction | null): Promise<void> {
  hidePaletteWindow()
  try {
    if (action) await carryOut(action)
  } catch (error) {
    console.error('[palette] action failed:', error)
    // The palette is already closed, so it can't show the error.
    const language = resolveUiLanguage()
    const title = textIn(language, { en: 'Not saved to Knowledge', zh: '没能存进知识库' })
    notify(title, reasonForUser(error, language))
  }
}

async function carryOut(action: PaletteAction): Promise<void> {
  switch (action.kind) {
    case 'snap':
      return startSnapCapture()
    case 'clipboard':
      return saveClipboard()
    case 'open':
      return sendToMainWindow('palette:openPage', { wiki: action.wiki, relPath: action.relPath })
    case 'ask':
      // The question is shown once more, since the palette has lost it.
      if (action.query && (await isSignedOut()))
        return notify(textIn(resolveUiLanguage(), SIGN_IN_TO_ASK), action.query, focusMainWindow)
      if (action.query) sendToMainWindow('snap:ask', action.query)
      else sendToMainWindow('open-chat')
  }
}
