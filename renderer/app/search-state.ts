// Tells the user whether the search is ready, and whether it finds pages by their meaning or only by their words.

import { useEffect, useState } from 'react'
import type { SemanticStatus } from '../../src/shared/contract/wiki.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { ombrel } from '../ombrel.ts'
import { followState } from './late-answers.ts'

/** Returns null until the core has answered. */
export function useSearchState(): SemanticStatus | null {
  const [status, setStatus] = useState<SemanticStatus | null>(null)
  useEffect(() => {
    // The returned function ends the subscription, and React calls it when the screen closes.
    return followState(ombrel.wiki.semanticStatus, ombrel.wiki.onSemanticStatus, setStatus)
  }, [])
  return status
}

const TEXTS = {
  en: {
    reading: 'Reading your pages for the search…',
    left: 'left',
    checking: 'Semantic search: checking…',
    ready: 'Semantic search: ready — finds meaning, not just words',
    downloading: 'Semantic search: Downloading model…',
    indexing: 'Semantic search: Indexing…',
    error: "Keyword search only — the meaning-aware model isn't ready yet",
    preparing: 'Semantic search: preparing…',
    off: 'Keyword search only — semantic search is off',
  },
  zh: {
    reading: '正在为搜索读取你的页面…',
    left: '个待读取',
    checking: '语义搜索：正在检查…',
    ready: '语义搜索：已就绪——找的是意思，不只是字词',
    downloading: '语义搜索：正在下载模型…',
    indexing: '语义搜索：正在建立索引…',
    error: '目前只能按关键词搜索——理解语义的模型还没准备好',
    preparing: '语义搜索：正在准备…',
    off: '只按关键词搜索——语义搜索已关闭',
  },
}

/**
 * Returns one line for the state of the search. The order of the checks matters: pages that are
 * still unread come before the phase, so 12 unread pages give 'Reading your pages for the search…
 * 12 left' even while a model is downloading.
 */
export function searchLine(status: SemanticStatus | null, language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  if (!status) return texts.checking
  const { phase, download, indexedFiles, totalFiles, enabled, unreadPages } = status
  if (unreadPages) return `${texts.reading} ${unreadPages} ${texts.left}`
  switch (phase) {
    case 'downloading':
      // Compared with undefined so that a download at 0 still shows ' 0%'.
      return `${texts.downloading}${download === undefined ? '' : ` ${download}%`}`
    case 'indexing':
      return `${texts.indexing} ${indexedFiles}/${totalFiles}`
    case 'off':
      // The phase can be 'off' while the search is enabled; the line then says that it is being
      // prepared.
      return enabled ? texts.preparing : texts.off
    default:
      // The remaining phases serve as keys of the texts, so a new phase needs either a case above
      // or a text of the same name in both languages.
      return texts[phase]
  }
}
