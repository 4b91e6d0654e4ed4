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
  const { results, sought } = useArticles(query.trim(), isFocused)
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
          aria-autocomplete="list"
          value={query}
          onChange={(event) => change(event.target.value)}
          onFocus={() => {
            setFocused(true)
            setClosed(false)
          }}
          onBlur={() => setFocused(false)}
          onKeyDown={(event) => {
            // While the next results are on their way, the first one is not what was looked for.
            if (isSubmitEnter(event) && isOpen && sought === query.trim()) add(results[0]!)
          }}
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

/** The results of one query stay until those of the next have come. */
function useArticles(query: string, isFocused: boolean): { results: WikiPageMeta[]; sought: string } {
  const wiki = useSetup((setup) => setup.wiki)
  const [found, setFound] = useState<{ results: WikiPageMeta[]; sought: string }>({ results: [], sought: '' })

  useEffect(() => {
    if (!isFocused) return
    let isWanted = true
    const timer = setTimeout(async () => {
      const results = await findArticles(query, wiki).catch(() => [])
      if (isWanted) setFound({ results, sought: query })
    }, searchWait(query))
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [query, wiki, isFocused])

  return found
}
