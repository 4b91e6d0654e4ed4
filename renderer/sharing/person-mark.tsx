import { classes } from '../ui/classes.ts'
import { initialOf, type Person } from './people-names.ts'

/** The letter that stands for somebody, in a circle. */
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
