import { pageKey, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { Select } from '../../ui/fields/select.tsx'
import { Removable } from '../../ui/removable.tsx'
import { ArticleBox } from './article-box.tsx'
import { removePickedPage, useSetup } from './setup.ts'
import { SetupRow } from './setup-row.tsx'

/** Lets the user choose from which pages questions during the meeting are answered. */
export function KnowledgeField() {
  const { wikis, wiki, pages } = useSetup()
  if (!wikis.length) return null
  const options = [
    { value: '', label: 'All of Knowledge' },
    ...wikis.map((name) => ({ value: name, label: spaceName(name) })),
  ]
  return (
    <SetupRow label="Answer questions from">
      <Select
        label="Answer questions from"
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
