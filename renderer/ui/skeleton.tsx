// A grey block in the place of something that loads for the first time. Later, a screen shows what it knew last while it loads.

import { classes } from './classes.ts'

/** The class name sets the size and the shape: <Skeleton className="h-4 w-40" />. */
export function Skeleton({ className }: { className?: string }) {
  return <span aria-hidden className={classes('block animate-breathe rounded-md bg-ink/8', className)} />
}
