import { classes } from '../ui/classes.ts'
import { initialOf, type Person } from './people-names.ts'

/** A circle with somebody's initial, in a warning colour for people outside the user's company. */
export function PersonMark({ person, isOutside }: { person: Person; isOutside: boolean }) {
  return (
    <span
      aria-hidden
      className={classes(
        'grid size-5 shrink-0 place-items-center rounded-full text-xs font-semibold',
        isOutside ? 'bg-warning/18 text-warning' : 'bg-ink/10 text-muted',
      )}
    >
      {initialOf(person)}
    </span>
  )
}
