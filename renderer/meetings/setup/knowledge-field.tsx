/*
 * Shows a choice of wiki, a search box for single pages and the pages picked so far, all kept in
 * the setup store. The chosen wiki narrows the search in ArticleBox, but changing it leaves the
 * picked pages in place.
 */
import { pageKey, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { Select } from '../../ui/fields/select.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Removable } from '../../ui/removable.tsx'
import { ArticleBox } from './article-box.tsx'
import { removePickedPage, useSetup } from './setup.ts'
import { SetupRow } from './setup-row.tsx'

const TEXTS = {
  en: { label: 'Answer questions from', all: 'All of Knowledge' },
  zh: { label: '回答问题时参考', all: '整个知识库' },
}

/** Lets the user choose from which pages questions during the meeting are answered. */
export function KnowledgeField() {
  const language = useLanguage()
  const { label, all } = TEXTS[language]
  const { wikis, wiki, pages } = useSetup()
  // The list is empty until openSetup has its answer, and stays so if that request fails.
  if (!wikis.length) return null
  // An empty value means all wikis, as in findArticles.
  const options = [
    { value: '', label: all },
    ...wikis.map((name) => ({ value: name, label: spaceName(name, language) })),
  ]
  return (
    <SetupRow label={label}>
      <Select
        label={label}
        value={wiki}
        options={options}
        onChange={(value) => useSetup.setState({ wiki: value })}
      />
      <ArticleBox />
      {pages.map((page) => (
        <Removable key={pageKey(page)} name={page.title} onRemove={() => removePickedPage(page)} />
      ))}
    </SetupRow>
  )
}
