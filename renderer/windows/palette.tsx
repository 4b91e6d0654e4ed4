// The command palette, which opens over any application. It finds knowledge pages, and has actions such as taking a screenshot.

import { BookOpen, Camera, ClipboardPaste, FileText, Search } from 'lucide-react'
import { type ReactNode, Suspense, useEffect, useRef } from 'react'
import type { PaletteAction, PaletteResult } from '../../src/shared/contract/palette.ts'
import { DOC_SECTION, pageKey } from '../../src/shared/knowledge/page-place.ts'
import { lateScreen } from '../app/late-screen.tsx'
import { searchLine, useSearchState } from '../app/search-state.ts'
import { whenDrawn } from '../app/when-drawn.ts'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { SuggestPanel } from '../ui/fields/suggest-panel.tsx'
import { useLanguage } from '../ui/language.ts'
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

/**
 * Loaded separately from the palette. Until it is there, the `Suspense` around the caption shows
 * nothing, while the icon and title of the row can already be seen.
 */
const PageCaption = lateScreen(async () => (await import('./palette-caption.tsx')).PageCaption)

/**
 * One line of the list, whether it is a page or an action. Picking it does nothing but pass
 * `action` to `runAction`.
 */
interface Row {
  key: string
  icon: ReactNode
  title: string
  caption?: ReactNode
  action: PaletteAction
}

const TEXTS = {
  en: {
    label: 'Search your memory',
    placeholder: 'Search your memory, or pick an action…',
    noMatches: 'No matches yet…',
    ask: 'Ask Ombrel',
    askAbout: (query: string) => `Ask Ombrel: “${query}”`,
    openChat: 'Open the chat',
    snap: 'Snap a screenshot',
    snapMore: 'Region capture — copy, save to Knowledge, or ask about it',
    clipboard: 'Save clipboard to Knowledge',
    clipboardMore: 'Text or image — distilled into a searchable doc',
  },
  zh: {
    label: '搜索你的知识库',
    placeholder: '搜索你的知识库，或选择一个操作…',
    noMatches: '还没有匹配的内容…',
    ask: '问 Ombrel',
    askAbout: (query: string) => `问 Ombrel：「${query}」`,
    openChat: '打开聊天',
    snap: '截图',
    snapMore: '截取一块区域——复制、存进知识库，或就它提问',
    clipboard: '把剪贴板存进知识库',
    clipboardMore: '文字或图片——提炼成可以搜索的文档',
  },
}

/**
 * The rows for a text that is empty or too short to search for. The ask action carries no query
 * here, unlike the one below search results.
 */
const actionsIn = (texts: (typeof TEXTS)['en']): Row[] => [
  {
    key: 'snap',
    icon: <Camera size={16} aria-hidden />,
    title: texts.snap,
    caption: texts.snapMore,
    action: { kind: 'snap' },
  },
  {
    key: 'clipboard',
    icon: <ClipboardPaste size={16} aria-hidden />,
    title: texts.clipboard,
    caption: texts.clipboardMore,
    action: { kind: 'clipboard' },
  },
  askRow(texts.ask, { kind: 'ask' }, texts.openChat),
]

/**
 * Draws what `usePalette` holds and sends input back through `typeText`, `pressKey` and
 * `runAction`. The text and the hits live in that store, so an answer from the core reaches the
 * list without passing through this component's own state.
 */
export function PaletteView() {
  const { typed, hits, openings } = usePalette()
  const language = useLanguage()
  const texts = TEXTS[language]
  // Decides between the two lists: an empty query means actions, even if the user has typed a
  // character or two that can't be searched for.
  const query = queryOf(typed)
  const status = useSearchState()
  // Hides the global `window` inside this component.
  const window = useRef<HTMLDivElement>(null)
  // The function that `followOpenings` returns serves as the cleanup, so the subscription ends
  // with the view.
  useEffect(followOpenings, [])
  // Fetches the code of the captions ahead of the first result that needs it.
  useEffect(() => whenDrawn(PageCaption.fetchAhead), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: each opening has a field of its own
  useEffect(() => window.current?.querySelector('input')?.focus(), [openings])

  // `openings` is the key of the panel, so each opening mounts a new one and nothing the old one
  // held, such as its highlight, carries over. The focus effect depends on the same number and
  // runs after the new field exists. The note appears when a query has no hits: with 12 unread
  // pages it is the line about the search state, with 0 or no status it is `noMatches`.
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
        label={texts.label}
        placeholder={texts.placeholder}
        icon={<Search size={16} aria-hidden />}
        text={typed}
        onType={typeText}
        items={query ? resultRows(query, hits, texts.askAbout(query)) : actionsIn(texts)}
        keyOf={({ key }) => key}
        onPick={({ action }) => runAction(action)}
        onEscape={hidePalette}
        onKey={pressKey}
        note={
          query && hits.length === 0 && (status?.unreadPages ? searchLine(status, language) : texts.noMatches)
        }
        className="max-h-87 animate-appear overflow-hidden rounded-xl bg-surface shadow-float"
      >
        {({ icon, title, caption }) => (
          <span className="flex items-center gap-2.5">
            <span className="flex w-5 shrink-0 justify-center text-muted">{icon}</span>
            <span className="min-w-0 flex-1">
              <span className="block truncate">{title}</span>
              {caption && (
                <span className="block truncate text-sm text-muted">
                  <Suspense>{caption}</Suspense>
                </span>
              )}
            </span>
          </span>
        )}
      </SuggestPanel>
    </div>
  )
}

/**
 * Keeps the order of the hits and puts the ask row last, so two hits give three rows, and a query
 * without hits still has one to pick.
 */
function resultRows(query: string, hits: PaletteResult[], ask: string): Row[] {
  const pages = hits.map((hit) => {
    const { wiki, relPath, title, section } = hit
    const Icon = section === DOC_SECTION ? FileText : BookOpen
    // The key is made from the wiki and the path together, since the same path can occur in two
    // wikis.
    return {
      key: pageKey({ wiki, relPath }),
      icon: <Icon size={16} aria-hidden />,
      title,
      caption: <PageCaption page={hit} />,
      action: openPage(hit),
    }
  })
  return [...pages, askRow(ask, { kind: 'ask', query })]
}

/**
 * The fixed key is enough because each list has one such row.
 */
function askRow(title: string, action: PaletteAction, caption?: string): Row {
  return { key: 'ask', icon: <BotAvatar size={14} />, title, caption, action }
}
