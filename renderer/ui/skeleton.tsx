// The place of something that loads for the first time. A screen that has shown it before paints what it last knew.

import { classes } from './classes.ts'

/** One block; its size and shape come from the class: <Skeleton className="h-4 w-40" />. */
export function Skeleton({ className }: { className?: string }) {
  return <span aria-hidden className={classes('block animate-breathe rounded-md bg-ink/8', className)} />
}
