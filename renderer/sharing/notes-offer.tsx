/*
 * Renders one of three things from what is already known about a meeting: a line naming who has
 * its notes, an offer card, or nothing. A share with recipients comes first and hides the offer,
 * even while the plan is still null. Otherwise the card appears only when the plan says to offer,
 * and its marks and names are both built from the same list of invitees. Nothing is sent here:
 * both buttons and the link only call back to the parent.
 */
import { Mail } from 'lucide-react'
import type { NotesPlan, ShareRecord } from '../../src/shared/contract/sharing.ts'
import { shortDate } from '../../src/shared/dates/day-labels.ts'
import { Button } from '../ui/button.tsx'
import { LinkButton } from '../ui/link-button.tsx'
import { firstNameOf, isOutside, joinedUpTo, nameOrAddress, type Person } from './people-names.ts'
import { PersonMark } from './person-mark.tsx'

interface NotesOfferProps {
  /** null while it loads. */
  plan: NotesPlan | null
  share: ShareRecord | null
  onReview: () => void
  onDismiss: () => void
}

/** Says who has the meeting's notes. If nobody has them yet, offers to send them to the people in the calendar event. */
export function NotesOffer({ plan, share, onReview, onDismiss }: NotesOfferProps) {
  if (share && share.recipients.length > 0) {
    // Without a plan the names are looked up in an empty list, so the line can show before the
    // plan has loaded.
    const known = plan ? [...plan.invitees, ...plan.others] : []
    const names = share.recipients.map((email) => firstNameOf(email, known))
    return (
      <p className="wrap-anywhere text-muted">
        <span aria-hidden className="mr-2 inline-block size-2 rounded-full bg-success" />
        Shared with {joinedUpTo(4, names)}
        {share.updatedAt && ` · ${shortDate(share.updatedAt)}`}{' '}
        <LinkButton onClick={onReview}>Manage</LinkButton>
      </p>
    )
  }
  // Covers both a plan that is still null and one that makes no offer.
  if (!plan?.offer) return null
  // A missing address becomes an empty string, because the helpers below need a Person with a text
  // in both fields.
  const people = plan.invitees.map(({ name, email = '' }) => ({ name, email }))
  // Someone without an address is not marked as outside, since there is no domain to compare.
  const isElsewhere = ({ email }: Person) => email !== '' && isOutside(email, plan.ownDomain)
  return (
    <section
      aria-label="Send the notes"
      className="flex flex-wrap items-center gap-x-4 gap-y-3 rounded-lg border border-line bg-card px-4 py-3 shadow-card"
    >
      <Marks people={people} isElsewhere={isElsewhere} />
      <div className="min-w-60 flex-1">
        <h2 className="font-semibold text-ink">
          {people.length === 1
            ? 'Send the notes to the person in the invite?'
            : `Send the notes to the ${people.length} people in the invite?`}
        </h2>
        <p className="mt-0.5 text-sm wrap-anywhere text-muted">{namesLine(people, isElsewhere)}</p>
      </div>
      <div className="ml-auto flex gap-2">
        <Button variant="quiet" onClick={onDismiss}>
          Dismiss
        </Button>
        <Button icon={<Mail size={14} />} onClick={onReview}>
          Review & send
        </Button>
      </div>
    </section>
  )
}

const MAX_MARKS = 5

function Marks({ people, isElsewhere }: { people: Person[]; isElsewhere: (person: Person) => boolean }) {
  // The counter takes the place of one mark, so the row never has more than five items: 5 people
  // give 5 marks, 6 give 4 marks and "+2".
  const shown = people.length > MAX_MARKS ? MAX_MARKS - 1 : MAX_MARKS
  // Zero or negative for short lists, for example 3 - 5 = -2, which is why the counter is drawn
  // only above zero.
  const more = people.length - shown
  return (
    <div aria-hidden className="flex -space-x-1">
      {people.slice(0, shown).map((person) => (
        <span key={person.email} title={person.email} className="rounded-full bg-card ring-2 ring-card">
          <PersonMark person={person} isOutside={isElsewhere(person)} />
        </span>
      ))}
      {more > 0 && (
        <span className="grid h-5 min-w-5 place-items-center rounded-full bg-line px-1 text-xs font-semibold text-muted ring-2 ring-card">
          +{more}
        </span>
      )}
    </div>
  )
}

/** Up to this many people are all named; of more, only the first few are. */
const MAX_NAMED = 6
const NAMED_OF_MANY = 3

function namesLine(people: Person[], isElsewhere: (person: Person) => boolean): string {
  // Seven people become three names "and 4 others". This short form leaves out who is outside.
  if (people.length > MAX_NAMED) {
    const first = people.slice(0, NAMED_OF_MANY).map(nameOrAddress).join(', ')
    return `${first} and ${people.length - NAMED_OF_MANY} others`
  }
  return people
    .map((person) => `${nameOrAddress(person)}${isElsewhere(person) ? ' (outside)' : ''}`)
    .join(', ')
}
