import type { WikiPageMeta } from '../../src/shared/contract/knowledge.ts'
import { classes } from '../ui/classes.ts'
import { NOTE_COLORS } from '../ui/note-colors.ts'
import { pageKind } from './page-kinds.ts'

/** What kind of page this is, in the colour of its kind. */
export function KindChip({ page }: { page: WikiPageMeta }) {
  const { label, tint } = pageKind(page)
  return (
    <span className={classes('shrink-0 rounded-sm px-1.5 text-xs font-medium text-muted', NOTE_COLORS[tint])}>
      {label}
    </span>
  )
}
