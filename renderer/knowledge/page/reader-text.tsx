import { useMemo, useRef } from 'react'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { partsOfPage } from '../../../src/shared/knowledge/page-parts.ts'
import { pageKey } from '../../../src/shared/knowledge/page-place.ts'
import { asSearched } from '../../../src/shared/words/searchable.ts'
import { CopyablePre } from '../../markdown/code-block.tsx'
import { autoLinkEntities, linkCitations } from '../../markdown/links/add-links.ts'
import { LongMarkdown } from '../../markdown/long-markdown.tsx'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'
import { categoryOf } from '../page-kinds.ts'
import { useOpenPage } from './page-state.ts'
import { hasOwnLines, readerBody, readPage, withOwnHeadings } from './page-text.ts'

interface ReaderTextProps {
  page: WikiPageMeta
  text: string
  locate: string | null
}

/** Shows the text of a page with links to what it mentions, and scrolls to the word `locate`. */
export function ReaderText({ page, text, locate }: ReaderTextProps) {
  const entities = useOpenPage((open) => open.entities)
  const category = categoryOf(page)
  const language = useLanguage()
  const { wiki, relPath, title } = page
  const { front, body, meta } = useMemo(() => readPage(text), [text])
  const parts = useMemo(() => {
    const linked = new Set([pageKey({ wiki, relPath })])
    const withPeople = (shown: string) => autoLinkEntities(shown, entities, linked)
    const read = readerBody(body, { title }, category === 'Meetings')
    return partsOfPage(front, read).map(({ text, written }) => {
      if (written === 'code') return { written, content: text.trimEnd() }
      if (written === 'plain') return { written, content: withPeople(text) }
      return { written, content: linkCitations(withPeople(withOwnHeadings(text, category, language))) }
    })
  }, [front, body, title, category, language, entities, wiki, relPath])
  const assetBase = useMemo(() => ({ wiki, dir: relPath.replace(/\/?[^/]*$/, '') }), [wiki, relPath])

  const reader = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed text is searched again
  const findWord = useMemo(() => {
    let isSought = locate !== null
    return () => {
      if (isSought && flashWord(reader.current!, locate!)) isSought = false
    }
  }, [locate, parts])
  return (
    <div ref={reader} className={classes(hasOwnLines(page, meta) && 'whitespace-pre-wrap')}>
      {parts.map(({ written, content }, at) => {
        if (written === 'code') return <CopyablePre key={written} text={content} />
        const isPlain = written === 'plain'
        // biome-ignore lint/suspicious/noArrayIndexKey: a part of a page has no key but its position
        return <LongMarkdown key={at} {...{ content, isPlain, assetBase }} onDrawn={findWord} />
      })}
    </div>
  )
}

const SHOWN_MS = 1600

/** Scrolls to the first place with the word, and marks the word for a moment. Returns false if the text doesn't contain it. */
function flashWord(text: HTMLElement, word: string): boolean {
  const sought = asSearched(word)
  const runs = document.createTreeWalker(text, NodeFilter.SHOW_TEXT)
  for (let run = runs.nextNode(); run; run = runs.nextNode()) {
    const { data, length } = run as Text
    const at = asSearched(data).indexOf(sought)
    if (at < 0) continue
    const place = new Range()
    place.setStart(run, Math.min(at, length))
    place.setEnd(run, Math.min(at + word.length, length))
    // The whole text of a document may be one element, so the word itself is brought to the middle.
    const pane = text.closest('article')!.parentElement!
    pane.scrollBy(0, middleOf(place) - middleOf(pane))
    const mark = new Highlight(place)
    CSS.highlights.set('located', mark)
    setTimeout(() => CSS.highlights.get('located') === mark && CSS.highlights.delete('located'), SHOWN_MS)
    return true
  }
  return false
}

function middleOf(shown: Range | Element): number {
  const { top, height } = shown.getBoundingClientRect()
  return top + height / 2
}
