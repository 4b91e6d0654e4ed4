import type { WikiPageMeta } from '../../src/shared/contract/knowledge.ts'
import { classes } from '../ui/classes.ts'
import { pageKind } from './page-kinds.ts'

const TINTS = ['bg-note-0', 'bg-note-1', 'bg-note-2', 'bg-note-3', 'bg-note-4']

/** What kind of page this is, in the colour of its kind. */
export function KindChip({ page }: { page: WikiPageMeta }) {
  const { label, tint } = pageKind(page)
  return (
    <span className={classes('shrink-0 rounded-sm px-1.5 text-xs font-medium text-muted', TINTS[tint])}>
      {label}
    </span>
  )
}
