/*
 * Shows the outcome of a search as a status line, a list of rows and, if needed, a note on how
 * complete the search is. Until there are hits, only a line about progress or failure appears.
 * After that, the hits are split by the segment in `useKnowledge`: those inside become rows, the
 * rest only a number with a link that switches the segment. Clicking a row changes the same store,
 * which in turn marks the row of the selected page.
 */
import type { SemanticStatus, WikiSearchHit } from '../../../src/shared/contract/wiki.ts'
import { counted } from '../../../src/shared/counts.ts'
import type { InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { pageKey, samePage, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { searchLine } from '../../app/search-state.ts'
import { readSnippet } from '../../markdown/snippet-text.ts'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { canChooseSpace, openPage } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { ALL_SPACES, displayTitle, inSegment, pageKind } from '../page-kinds.ts'

/**
 * Some texts bring their own punctuation, because they are appended directly to the text before
 * them.
 */
const TEXTS = {
  en: {
    failed: "Couldn't search your knowledge base.",
    searching: 'Searching…',
    noneHere: 'No matches here',
    but: ' — ',
    none: 'No matches.',
    inPages: (count: number) => `${count} in Pages`,
    matches: (count: number) => counted(count, 'match', 'matches'),
    noExact: 'No exact match',
    near: (count: number) => `, ${count} by meaning`,
    hits: (count: number) => counted(count, 'hit'),
    isNear: 'found by meaning',
  },
  zh: {
    failed: '没能搜索知识库。',
    searching: '正在搜索…',
    noneHere: '这里没有匹配的页面',
    but: '；',
    none: '没有匹配的页面。',
    inPages: (count: number) => `「页面」里有 ${count} 个`,
    matches: (count: number) => `${count} 个匹配的页面`,
    noExact: '没有完全匹配的页面',
    near: (count: number) => `，${count} 个意思相近`,
    hits: (count: number) => `出现 ${count} 次`,
    isNear: '意思相近',
  },
}

interface SearchResultsProps {
  /**
   * Rows get only the first word: "project plan" gives "project". A leading space would make that
   * word empty, but `useSearch` trims the text beforehand.
   */
  sought: string
  /** What was found, in "Pages" as well as in the Inbox; null while the first search runs. */
  hits: WikiSearchHit[] | null
  /**
   * Only matters while `hits` is null; hits that are present are shown regardless.
   */
  hasFailed: boolean
  /**
   * While this is null, waiting shows the plain text for searching, and no note follows the list.
   */
  status: SemanticStatus | null
}

export function SearchResults({ sought, hits, hasFailed, status }: SearchResultsProps) {
  const segment = useKnowledge((state) => state.segment)
  const language = useLanguage()
  const texts = TEXTS[language]
  if (!hits) {
    // A failure comes first. Otherwise the line about unread pages replaces the general one, as it
    // says more about the wait.
    return (
      <p role="status" className="px-4 py-3 text-muted">
        {hasFailed && texts.failed}
        {!hasFailed && (status?.unreadPages ? searchLine(status, language) : texts.searching)}
      </p>
    )
  }
  // While the Inbox is open, hits outside of it are only counted.
  const shown = hits.filter((hit) => inSegment(hit, segment))
  // With 5 hits of which 2 are in the segment, this is 3. If none were in it, the line would say
  // that nothing matches here and offer the other 5.
  const others = hits.length - shown.length
  return (
    <div className="min-h-0 flex-1 overflow-y-auto px-2 pb-4">
      <p role="status" className="px-2 pt-2 pb-1 text-sm text-faint">
        {shown.length > 0 && countMatches(shown, language)}
        {shown.length === 0 && (others > 0 ? texts.noneHere : texts.none)}
        {others > 0 && (
          <>
            {texts.but}
            <LinkButton onClick={() => useKnowledge.setState({ segment: 'wiki' })}>
              {texts.inPages(others)}
            </LinkButton>
          </>
        )}
      </p>
      <ul>
        {shown.map((hit) => (
          <li key={pageKey(hit)}>
            <Hit hit={hit} word={sought.split(/\s/)[0]!} />
          </li>
        ))}
      </ul>
      {/* Says why the search may miss pages, for example while it can't find them by their meaning yet. */}
      {status && (status.phase !== 'ready' || status.unreadPages) && (
        <p className="px-2 pt-3 text-sm text-faint">{searchLine(status, language)}</p>
      )}
    </div>
  )
}

/**
 * Counts pages found only by their meaning apart from the real matches. Of 5 hits with 2 such
 * pages, the text names 3 matches and 2 by meaning; if all 5 are such pages, it says that there is
 * no exact match, then 5 by meaning. The caller handles an empty list itself, since this would
 * report no exact match for it.
 */
function countMatches(hits: WikiSearchHit[], language: InterfaceLanguage): string {
  const texts = TEXTS[language]
  const near = hits.filter((hit) => hit.isOnlyNear).length
  const matches = hits.length - near
  const exact = matches > 0 ? texts.matches(matches) : texts.noExact
  return near > 0 ? exact + texts.near(near) : exact
}

function Hit({ hit, word }: { hit: WikiSearchHit; word: string }) {
  // Selects the result of the comparison, not the selected page, so that a new selection redraws
  // just the rows whose mark changes.
  const isSelected = useKnowledge((state) => samePage(state.selected, hit))
  // The name of the space only helps to tell rows apart when hits of several spaces can be mixed.
  const showsWiki = useKnowledge(
    (state) => state.space === ALL_SPACES && canChooseSpace(state, state.folders),
  )
  // Here `hits` is a number for this one page, not the list of results; at 0 it is left out of the
  // last line.
  const { wiki, hits, isOnlyNear } = hit
  const language = useLanguage()
  const texts = TEXTS[language]
  // The middle piece is the one to highlight; if it is empty, no mark is drawn.
  const [before, match, after] = readSnippet(hit)
  return (
    <button
      type="button"
      data-row
      aria-current={isSelected || undefined}
      onClick={() => useKnowledge.setState((state) => openPage(state, hit, word))}
      className={classes(
        'block w-full rounded-md px-2 py-1.5 text-left focus-visible:-outline-offset-2',
        isSelected ? 'bg-ink/7' : 'hover:bg-ink/4',
      )}
    >
      <span className="block truncate font-medium text-ink">{displayTitle(hit)}</span>
      <span className="line-clamp-2 text-sm wrap-anywhere text-muted">
        {before}
        {match && <mark className="rounded-sm bg-accent/18 text-ink">{match}</mark>}
        {after}
      </span>
      <span className="block truncate text-sm text-faint">
        {showsWiki && `${spaceName(wiki, language)} · `}
        {pageKind(hit, language).label}
        {hits > 0 && ` · ${texts.hits(hits)}`}
        {isOnlyNear && ` · ${texts.isNear}`}
      </span>
    </button>
  )
}
