/*
 * Builds the left column of the Knowledge screen: a header that writes the segment, space and
 * query into the useKnowledge store, and below it a body that reads them back. When useSearch says
 * that something is sought, the body shows the results, otherwise the pages grouped by segment and
 * space, or a notice if there are none. Rows of both kinds are reached by arrow keys, which find
 * them by `data-row` in the DOM. Column owns isNaming, since both the header and the empty list
 * can open the field for a new page.
 */
import { Plus } from 'lucide-react'
import { type KeyboardEvent, memo, useMemo, useRef, useState } from 'react'
import type { WikiPageMeta } from '../../src/shared/contract/wiki.ts'
import { SHARED_WIKI } from '../../src/shared/knowledge/page-place.ts'
import { hasUnsavedText } from '../app/inline-field.tsx'
import { useSearchState } from '../app/search-state.ts'
import { Button } from '../ui/button.tsx'
import { Choice } from '../ui/fields/choice.tsx'
import { SearchField } from '../ui/fields/search-field.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { Skeleton } from '../ui/skeleton.tsx'
import { openAddForm } from './add/add-form.ts'
import { AddingLine } from './add/adding-line.tsx'
import { EmptyInbox } from './empty-inbox.tsx'
import { JumpButton } from './jump/jump-button.tsx'
import { canChooseSpace, ownSpacesOf, showSegment, spacesOf } from './knowledge-state.ts'
import { loadPages, UNREADABLE, useKnowledge } from './known-pages.ts'
import { groupPages } from './list/page-groups.ts'
import { PageList } from './list/page-list.tsx'
import { NameField } from './name-field.tsx'
import { createPage } from './page-actions.ts'
import { ALL_SPACES, type Segment } from './page-kinds.ts'
import { SearchResults } from './search/search-results.tsx'
import { useSearch } from './search/use-search.ts'
import { Spaces } from './spaces.tsx'

/**
 * The choices appear in this order.
 */
const SEGMENTS: readonly Segment[] = ['wiki', 'docs', 'graph']

const TEXTS = {
  en: {
    title: 'Knowledge',
    add: 'Add',
    aboutAdding: 'Add a document or pasted text to your knowledge base',
    show: 'Show',
    segments: { wiki: 'Pages', docs: 'Inbox', graph: 'Graph' },
    search: 'Search Knowledge',
    searchIn: 'Search pages & content',
    newPage: 'New page',
    pageTitle: 'page title',
    results: 'Search results',
    pages: 'Pages',
    nothingShared: 'No pages — what other people share with you appears here.',
    emptySpace: 'No pages in this space yet — what you write or save while it is shown lands here.',
    noPages: 'No pages yet — they appear here as meetings, snaps and documents land in Knowledge.',
    retry: 'Retry',
    loading: 'Loading pages',
  },
  zh: {
    title: '知识库',
    add: '添加',
    aboutAdding: '把文档或一段文字加入知识库',
    show: '显示',
    segments: { wiki: '页面', docs: '收件箱', graph: '图谱' },
    search: '搜索知识库',
    searchIn: '搜索标题和内容',
    newPage: '新建页面',
    pageTitle: '页面标题',
    results: '搜索结果',
    pages: '页面',
    nothingShared: '还没有页面——别人分享给你的内容会出现在这里。',
    emptySpace: '这个空间还没有页面——选中它时，你写下或保存的内容会放在这里。',
    noPages: '还没有页面——会议、截图和文档存入知识库后，会出现在这里。',
    retry: '重试',
    loading: '正在加载页面',
  },
}

/**
 * NameField and hasUnsavedText must use the same key, or a title left unsaved would not be found
 * again.
 */
const NEW_PAGE = 'new page'

/** The left column of the Knowledge screen, with the list of pages or the results of a search. */
export function Column() {
  const { pages, folders, segment, query, space } = useKnowledge()
  // Memoised together with ownSpaces so that both arrays stay the same while pages and folders do;
  // new arrays in each render would make the memo around Pages useless.
  const spaces = useMemo(() => spacesOf({ pages, folders }), [pages, folders])
  const ownSpaces = useMemo(() => ownSpacesOf({ pages, folders }), [pages, folders])
  const status = useSearchState()
  // As long as the status is missing or in another phase than 'ready', the last argument is false.
  const found = useSearch(query, space, status?.phase === 'ready')
  // Opens the field at once if an unsaved title is waiting. The check runs only when the column is
  // first rendered.
  const [isNaming, setNaming] = useState(() => hasUnsavedText(NEW_PAGE))
  const list = useRef<HTMLElement>(null)
  const texts = TEXTS[useLanguage()]

  // Leads from the search field into the list. ArrowDown focuses the first row without tabindex
  // -1, so the focus enters where the Tab key would; with no such row it stays in the field.
  function goToRows(event: KeyboardEvent) {
    if (event.key !== 'ArrowDown') return
    event.preventDefault()
    list.current!.querySelector<HTMLElement>('[data-row]:not([tabindex="-1"])')?.focus()
  }

  // isNaming outlives a change of segment: the field for a new page disappears outside 'wiki' and
  // is back when the user returns.
  return (
    <div className="flex w-78 min-w-60 flex-col">
      <header className="grid gap-3 px-4 pt-7 pb-3">
        <div className="flex items-center justify-between gap-2">
          <h1 className="text-2xl font-semibold text-ink">{texts.title}</h1>
          {segment !== 'graph' && (
            <Button icon={<Plus size={14} />} title={texts.aboutAdding} onClick={openAddForm}>
              {texts.add}
            </Button>
          )}
        </div>
        <div className="flex flex-wrap items-center justify-between gap-y-3">
          <Choice
            label={texts.show}
            value={segment}
            options={SEGMENTS.map((value) => ({ value, label: texts.segments[value] }))}
            onChange={(next) => useKnowledge.setState((state) => showSegment(state, next))}
          />
          {pages && <Spaces spaces={spaces} />}
        </div>
        {spaces.length > 0 && (
          <div className="flex items-center gap-1">
            <SearchField
              label={texts.search}
              placeholder={texts.searchIn}
              value={query}
              onChange={(typed) => useKnowledge.setState({ query: typed })}
              onKeyDown={goToRows}
              className="min-w-0 flex-1"
            />
            <JumpButton />
            {segment === 'wiki' && (
              <IconButton
                label={texts.newPage}
                icon={<Plus size={15} />}
                pressed={isNaming}
                onClick={() => setNaming(true)}
              />
            )}
          </div>
        )}
        {isNaming && segment === 'wiki' && (
          <NameField
            id={NEW_PAGE}
            label={texts.pageTitle}
            create={createPage}
            onClose={() => setNaming(false)}
          />
        )}
      </header>
      <section
        ref={list}
        aria-label={found.sought ? texts.results : texts.pages}
        onKeyDown={moveByArrows}
        className="flex min-h-0 flex-1 flex-col"
      >
        {found.sought ? (
          <SearchResults {...found} status={status} />
        ) : (
          <Pages {...{ spaces, ownSpaces, setNaming }} />
        )}
      </section>
      <AddingLine />
    </div>
  )
}

interface PagesProps {
  spaces: string[]
  ownSpaces: string[]
  /**
   * Comes straight from useState, so it is the same function in each render and doesn't disturb
   * the memo.
   */
  setNaming: (isNaming: boolean) => void
}

// Memoised, because the state of the search changes several times a second while pages are prepared for the search by meaning.
const Pages = memo(function Pages({ spaces, ownSpaces, setNaming }: PagesProps) {
  // The memo only holds back renders that come from Column; a change in this store still renders
  // the list.
  const { pages, hasFailed, segment, space, selected, hasAddedSpace } = useKnowledge()
  const language = useLanguage()
  const texts = TEXTS[language]
  // A failed load is reported here only while there is no list at all. With pages present,
  // hasFailed is ignored and they stay on show.
  if (!pages) return hasFailed ? <Failure /> : <Loading />
  // The graph has no list, so the column ends with its header and the adding line.
  if (segment === 'graph') return null
  // Before a space is chosen, null counts as all spaces.
  const groups = groupPages(pages, segment, space ?? ALL_SPACES, language)
  if (groups.length === 0) {
    if (segment === 'docs') return <EmptyInbox space={space} />
    // Shared pages come from other people, so this notice offers no button for a new page.
    if (space === SHARED_WIKI) {
      return <p className="px-4 py-6 text-muted">{texts.nothingShared}</p>
    }
    // If pages exist, but none for this segment and space, the notice speaks of the empty space;
    // noPages is for a list without a single page.
    return (
      <div className="grid justify-items-start gap-3 px-4 py-6 text-muted">
        <p>{pages.length > 0 ? texts.emptySpace : texts.noPages}</p>
        <Button icon={<Plus size={14} />} onClick={() => setNaming(true)}>
          {texts.newPage}
        </Button>
      </div>
    )
  }

  // Answers the space to name for a page, or null where the name would add nothing. In 'docs' with
  // space “a” shown, a page of “b” gives “b” and a page of “a” gives null. In 'wiki' a name is
  // given only under ALL_SPACES, and never for SHARED_WIKI.
  const wikiOf = ({ wiki }: WikiPageMeta) => {
    if (!canChooseSpace({ hasAddedSpace }, spaces)) return null
    if (segment === 'docs') return wiki === space ? null : wiki
    return space === ALL_SPACES && wiki !== SHARED_WIKI ? wiki : null
  }
  // A new key makes React build a new list, so nothing the old one held in its state carries over
  // to another segment or space.
  return <PageList key={`${segment} ${space}`} {...{ groups, selected, wikiOf, ownSpaces }} />
})

/**
 * Retry only starts the load; this notice goes away when Pages finds a list in the store.
 */
function Failure() {
  const language = useLanguage()
  return (
    <div className="grid justify-items-start gap-3 px-4 py-6 text-muted">
      <p>{UNREADABLE[language]}</p>
      <Button onClick={() => void loadPages()}>{TEXTS[language].retry}</Button>
    </div>
  )
}

/**
 * The bars are decoration with uneven widths, so the label on the status element is what tells a
 * screen reader that pages are loading.
 */
function Loading() {
  const texts = TEXTS[useLanguage()]
  return (
    <div role="status" aria-label={texts.loading} className="px-4 pt-4">
      {['82%', '70%', '58%', '46%', '34%'].map((width) => (
        <div key={width} className="grid h-11.5 content-center gap-1.5">
          <span style={{ width }}>
            <Skeleton className="h-3.5 w-full" />
          </span>
          <Skeleton className="h-3 w-20" />
        </div>
      ))}
    </div>
  )
}

/** Moves the focus between the rows of a list, which are the elements with `data-row`. */
function moveByArrows(event: KeyboardEvent<HTMLElement>): void {
  // Read from the DOM at each key press, which gives the rows in the order on screen, whichever
  // component drew them.
  const rows = [...event.currentTarget.querySelectorAll<HTMLElement>('[data-row]')]
  // This is -1 if the focus is on something other than a row itself, such as a control inside one;
  // the key then keeps its usual meaning.
  const at = rows.indexOf(event.target as HTMLElement)
  // The focus doesn't wrap around. With 5 rows and the last one focused, ArrowDown gives 5, where
  // there is no row, and ArrowUp on the first gives -1. Other keys end at -1 too.
  const places: Record<string, number> = { ArrowDown: at + 1, ArrowUp: at - 1, Home: 0, End: rows.length - 1 }
  const next = rows[places[event.key] ?? -1]
  if (at < 0 || !next) return
  event.preventDefault()
  next.focus()
}
