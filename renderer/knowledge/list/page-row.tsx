/*
 * Draws one row of the page list, either as a button that opens the page or, during a rename, as a
 * text field in its place. Which of the two appears depends on the shared page actions state,
 * while a click changes the Knowledge state. The list decides which row is selected and which one
 * Tab reaches, and passes both in.
 */
import { Ellipsis } from 'lucide-react'
import type { WikiPageMeta } from '../../../src/shared/contract/wiki.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { pageKey, spaceName } from '../../../src/shared/knowledge/page-place.ts'
import { InlineField } from '../../app/inline-field.tsx'
import { Chip } from '../../ui/chip.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { openContextMenu } from '../../ui/overlays/menu.tsx'
import { KindChip } from '../kind-chip.tsx'
import { openPage } from '../knowledge-state.ts'
import { useKnowledge } from '../known-pages.ts'
import { isRenaming, renamePage, usePageActions } from '../page-actions.ts'
import { displayTitle, pageCaption } from '../page-kinds.ts'

interface PageRowProps {
  page: WikiPageMeta
  /** The wiki of the page, if the row should name it. */
  wiki: string | null
  isSelected: boolean
  /** Whether Tab leads to this row. */
  isStop: boolean
}

export function PageRow({ page, wiki, isSelected, isStop }: PageRowProps) {
  // The selector gives a boolean, so a rename elsewhere in the list doesn't draw this row again.
  const isRenamed = usePageActions(isRenaming(page))
  const title = displayTitle(page)
  const language = useLanguage()
  // Both forms of the row show this line.
  const facts = (
    <span className="flex min-w-0 items-center gap-1.5 text-sm text-faint">
      <KindChip page={page} />
      {wiki && (
        <span className="flex max-w-24 shrink-0">
          <Chip title={spaceName(wiki, language)} className="h-4!">
            {spaceName(wiki, language)}
          </Chip>
        </span>
      )}
      <span className="truncate">{pageCaption(page, language)}</span>
    </span>
  )
  // The field has no `data-row`, so `moveByArrows` ignores keys typed in it, and Home and End
  // still move the text cursor. Closing clears `renaming` only if it still names this page;
  // otherwise a rename just begun on another row would end as well.
  if (isRenamed) {
    return (
      <div className="flex h-full flex-col justify-center gap-0.5 rounded-md bg-ink/7 px-2">
        <InlineField
          id={pageKey(page)}
          label={textIn(language, { en: `New title of ${title}`, zh: `${title} 的新标题` })}
          text={title}
          selectsAll
          onSave={({ text }) => renamePage(page, text)}
          onClose={() => usePageActions.setState((now) => (isRenaming(page)(now) ? { renaming: null } : {}))}
          className="-mx-1 px-1 text-base font-medium"
        />
        {facts}
      </div>
    )
  }
  // Rows other than the stop have a `tabIndex` of -1, which takes them out of the Tab order but
  // still lets `moveByArrows` focus them. The menu button is hidden by opacity alone, so Tab can
  // reach it in the stop row, where focus makes it visible.
  return (
    <div className="group relative h-full">
      <button
        type="button"
        data-row
        tabIndex={isStop ? 0 : -1}
        aria-current={isSelected || undefined}
        title={title}
        onClick={() => useKnowledge.setState((state) => openPage(state, page))}
        className={classes(
          'flex h-full w-full flex-col justify-center gap-0.5 rounded-md px-2 text-left focus-visible:-outline-offset-2',
          isSelected ? 'bg-ink/7' : 'hover:bg-ink/4',
        )}
      >
        <span
          className={classes(
            'w-full truncate font-medium text-ink',
            'group-focus-within:pr-6 group-hover:pr-6',
          )}
        >
          {title}
        </span>
        {facts}
      </button>
      <IconButton
        label={textIn(language, { en: 'More actions', zh: '更多操作' })}
        aria-haspopup="menu"
        aria-description={title}
        tabIndex={isStop ? 0 : -1}
        size="sm"
        icon={<Ellipsis size={14} />}
        onClick={openContextMenu}
        className="absolute top-1 right-1 opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
      />
    </div>
  )
}
