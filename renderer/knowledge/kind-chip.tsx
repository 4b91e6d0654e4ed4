import type { WikiPageMeta } from '../../src/shared/contract/wiki.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { NOTE_COLORS } from '../ui/note-colors.ts'
import { pageKind } from './page-kinds.ts'

/** Names the kind of a page, on a colour that belongs to this kind. */
export function KindChip({ page }: { page: WikiPageMeta }) {
  const { label, tint } = pageKind(page, useLanguage())
  return (
    <span className={classes('shrink-0 rounded-sm px-1.5 text-xs font-medium text-muted', NOTE_COLORS[tint])}>
      {label}
    </span>
  )
}
