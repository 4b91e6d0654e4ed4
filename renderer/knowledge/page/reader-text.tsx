import { useMemo, useRef } from 'react'
import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import { autoLinkEntities, linkCitations } from '../../markdown/add-links.ts'
import { LongMarkdown } from '../../markdown/long-markdown.tsx'
import { categoryOf, pageKey } from '../page-kinds.ts'
import { readerBody, readPage } from '../page-text.ts'
import { flashWord } from './flash-word.ts'
import { useOpenPage } from './page-state.ts'

interface ReaderTextProps {
  page: WikiPageMeta
  text: string
  locate: string | null
}

export function ReaderText({ page, text, locate }: ReaderTextProps) {
  const entities = useOpenPage((open) => open.entities)
  const isMeeting = categoryOf(page) === 'Meetings'
  const { wiki, relPath, title } = page
  const content = useMemo(() => {
    const body = readerBody(readPage(text).body, { title }, isMeeting)
    return linkCitations(autoLinkEntities(body, entities, pageKey({ wiki, relPath })))
  }, [text, title, isMeeting, entities, wiki, relPath])
  const assetBase = useMemo(() => ({ wiki, dir: relPath.replace(/\/?[^/]*$/, '') }), [wiki, relPath])

  const reader = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another text is searched anew
  const findWord = useMemo(() => {
    let isSought = locate !== null
    return () => {
      if (isSought && flashWord(reader.current!, locate!)) isSought = false
    }
  }, [locate, content])
  return (
    <div ref={reader}>
      <LongMarkdown content={content} assetBase={assetBase} onDrawn={findWord} />
    </div>
  )
}
