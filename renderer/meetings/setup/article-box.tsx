import { useEffect, useState } from 'react'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { pageKey, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { askLater } from '../../app/late-answers.ts'
import { pageKind } from '../../knowledge/page-kinds.ts'
import { SuggestBox } from '../../ui/fields/suggest-box.tsx'
import { useLanguage } from '../../ui/language.ts'
import { findArticles, searchWait } from './articles.ts'
import { addPickedPage, useSetup } from './setup.ts'

const TEXTS = {
  en: { label: 'Articles', placeholder: 'Add articles…' },
  zh: { label: '知识页面', placeholder: '添加知识页面…' },
}

/** A field that searches knowledge pages while the user types, and adds the page that is picked. */
export function ArticleBox() {
  const language = useLanguage()
  const { label, placeholder } = TEXTS[language]
  const [query, setQuery] = useState('')
  const [isFocused, setFocused] = useState(false)
  const { results, sought } = useArticles(query.trim(), isFocused)
  return (
    <SuggestBox
      label={label}
      placeholder={placeholder}
      text={query}
      onType={setQuery}
      items={results}
      keyOf={pageKey}
      onPick={(page) => {
        addPickedPage(page)
        setQuery('')
      }}
      // Until the results for the typed text arrive, Enter must not pick the first of the old ones.
      prefersFirst={sought === query.trim()}
      opensOnFocus
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
      className="min-w-40 flex-1"
    >
      {(page) => (
        <>
          <span className="block truncate">{page.title}</span>
          <span className="block truncate text-sm text-faint">
            {spaceName(page.wiki, language)} · {pageKind(page, language).label}
          </span>
        </>
      )}
    </SuggestBox>
  )
}

/** Searches pages. The results of the last query stay until there are new ones; `sought` is the query that they belong to. */
function useArticles(query: string, isFocused: boolean): { results: WikiPageMeta[]; sought: string } {
  const wiki = useSetup((setup) => setup.wiki)
  const [found, setFound] = useState<{ results: WikiPageMeta[]; sought: string }>({ results: [], sought: '' })

  useEffect(() => {
    if (!isFocused) return
    const ask = () => findArticles(query, wiki).catch(() => [])
    return askLater(searchWait(query), ask, (results) => setFound({ results, sought: query }))
  }, [query, wiki, isFocused])

  return found
}
