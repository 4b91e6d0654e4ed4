import { Popover } from 'radix-ui'
import { useEffect, useState } from 'react'
import type { WikiPageMeta } from '../../../src/shared/contract/knowledge.ts'
import { TextField } from '../../ui/field.tsx'
import { isSubmitEnter } from '../../ui/submit-enter.ts'
import { findArticles, kindOf, searchWait } from './articles.ts'
import { addPickedPage, useSetup } from './setup.ts'

/** Looks for pages while one types, and adds those that are pressed. */
export function ArticleBox() {
  const [query, setQuery] = useState('')
  const [isFocused, setFocused] = useState(false)
  /** The list was closed and stays so until the text or the focus changes. */
  const [isClosed, setClosed] = useState(false)
  const results = useArticles(query.trim(), isFocused)
  const isOpen = isFocused && !isClosed && results.length > 0

  function change(text: string) {
    setQuery(text)
    setClosed(false)
  }
  function add(page: WikiPageMeta) {
    addPickedPage(page)
    change('')
  }

  return (
    <Popover.Root open={isOpen} onOpenChange={() => setClosed(true)}>
      <Popover.Anchor className="min-w-40 flex-1">
        <TextField
          label="Articles"
          hideLabel
          placeholder="Add articles…"
          value={query}
          onChange={(event) => change(event.target.value)}
          onFocus={() => {
            setFocused(true)
            setClosed(false)
          }}
          onBlur={() => setFocused(false)}
          onKeyDown={(event) => isSubmitEnter(event) && isOpen && add(results[0]!)}
        />
      </Popover.Anchor>
      <Popover.Portal>
        <Popover.Content
          aria-label="Articles"
          align="start"
          sideOffset={4}
          collisionPadding={8}
          // The box keeps the focus: one goes on typing.
          onOpenAutoFocus={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => event.preventDefault()}
          onMouseDown={(event) => event.preventDefault()}
          className="z-menu max-h-66 w-(--radix-popover-trigger-width) min-w-72 animate-appear overflow-y-auto rounded-lg bg-card p-1 text-base text-ink shadow-float outline-none"
        >
          {results.map((page) => (
            <button
              key={`${page.wiki}/${page.relPath}`}
              type="button"
              tabIndex={-1}
              onClick={() => add(page)}
              className="block w-full rounded-md px-2 py-1 text-left hover:bg-ink/7"
            >
              <span className="block truncate">{page.title}</span>
              <span className="block truncate text-sm text-faint">
                {page.wiki} · {kindOf(page.section)}
              </span>
            </button>
          ))}
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  )
}

function useArticles(query: string, isFocused: boolean): WikiPageMeta[] {
  const wiki = useSetup((setup) => setup.wiki)
  const [results, setResults] = useState<WikiPageMeta[]>([])

  useEffect(() => {
    if (!isFocused) return
    let isWanted = true
    const timer = setTimeout(async () => {
      const found = await findArticles(query, wiki).catch(() => [])
      if (isWanted) setResults(found)
    }, searchWait(query))
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [query, wiki, isFocused])

  return results
}
