// The command palette, which opens over any application. It finds knowledge pages, and has actions such as taking a screenshot.

import { BookOpen, Camera, ClipboardPaste, FileText, Search } from 'lucide-react'
import { type ReactNode, useEffect, useRef } from 'react'
import type { PaletteAction, PaletteResult } from '../../src/shared/contract/capture.ts'
import { DOC_SECTION, pageKey, spaceName } from '../../src/shared/knowledge/page-place.ts'
import { searchLine, useSearchState } from '../app/search-state.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { pageKind } from '../knowledge/page-kinds.ts'
import { snippetText } from '../markdown/snippet-text.ts'
import { SuggestPanel } from '../ui/fields/suggest-panel.tsx'
import {
  followOpenings,
  hidePalette,
  openPage,
  pressKey,
  queryOf,
  runAction,
  typeText,
  usePalette,
} from './palette-state.ts'

interface Row {
  key: string
  icon: ReactNode
  title: string
  caption?: string
  action: PaletteAction
}

const ACTIONS: Row[] = [
  {
    key: 'snap',
    icon: <Camera size={16} aria-hidden />,
    title: 'Snap a screenshot',
    caption: 'Region capture — copy, save to Knowledge, or ask about it',
    action: { kind: 'snap' },
  },
  {
    key: 'clipboard',
    icon: <ClipboardPaste size={16} aria-hidden />,
    title: 'Save clipboard to Knowledge',
    caption: 'Text or image — distilled into a searchable doc',
    action: { kind: 'clipboard' },
  },
  askRow('Ask Ombrel', { kind: 'ask' }, 'Open the chat'),
]

export function PaletteView() {
  const { typed, hits, openings } = usePalette()
  const query = queryOf(typed)
  const status = useSearchState()
  const window = useRef<HTMLDivElement>(null)
  useEffect(followOpenings, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening has a field of its own
  useEffect(() => window.current?.querySelector('input')?.focus(), [openings])

  return (
    // The window is larger than a short list. A click beside the list is meant for the application below, so it hides the
    // palette.
    <div
      ref={window}
      className="h-full px-3 pt-2 pb-5"
      onPointerDown={({ target, currentTarget }) => target === currentTarget && hidePalette()}
    >
      <SuggestPanel
        key={openings}
        label="Search your memory"
        placeholder="Search your memory, or pick an action…"
        icon={<Search size={16} aria-hidden />}
        text={typed}
        onType={typeText}
        items={query ? resultRows(query, hits) : ACTIONS}
        keyOf={({ key }) => key}
        onPick={({ action }) => runAction(action)}
        onEscape={hidePalette}
        onKey={pressKey}
        note={query && hits.length === 0 && (status?.unreadPages ? searchLine(status) : 'No matches yet…')}
        className="max-h-87 animate-appear overflow-hidden rounded-xl bg-surface shadow-float"
      >
        {({ icon, title, caption }) => (
          <span className="flex items-center gap-2.5">
            <span className="flex w-5 shrink-0 justify-center text-muted">{icon}</span>
            <span className="min-w-0 flex-1">
              <span className="block truncate">{title}</span>
              {caption && <span className="block truncate text-sm text-muted">{caption}</span>}
            </span>
          </span>
        )}
      </SuggestPanel>
    </div>
  )
}

function resultRows(query: string, hits: PaletteResult[]): Row[] {
  const pages = hits.map((hit) => {
    const { wiki, relPath, title, section, snippet } = hit
    const Icon = section === DOC_SECTION ? FileText : BookOpen
    return {
      key: pageKey({ wiki, relPath }),
      icon: <Icon size={16} aria-hidden />,
      title,
      caption: `${spaceName(wiki)} · ${pageKind(hit).label} — ${snippetText(snippet)}`,
      action: openPage(hit),
    }
  })
  return [...pages, askRow(`Ask Ombrel: “${query}”`, { kind: 'ask', query })]
}

function askRow(title: string, action: PaletteAction, caption?: string): Row {
  return { key: 'ask', icon: <BotAvatar size={14} />, title, caption, action }
}
