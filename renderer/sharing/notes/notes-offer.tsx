/*
 * Shows, in the window's language, either who was reached with a meeting's notes and who was not,
 * or a card that offers to send them, or nothing. Recipients in the share decide first; the plan
 * matters for the card only when there are none, and before that just helps to find names. The
 * card takes its people from the invitees or, if there are none, from the others in the plan, and
 * hands the same list to the marks and the line of names. Sending and dismissing are left to the
 * parent's callbacks.
 */
import { Mail } from 'lucide-react'
import type { NotesPlan } from '../../../src/shared/contract/notes.ts'
import type { ShareRecord } from '../../../src/shared/contract/share.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { BETWEEN_NAMES, type InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { firstNames, isOutside, nameOrAddress, type Person } from '../people-names.ts'
import { PersonMark } from '../person-mark.tsx'

/**
 * Sentences are functions rather than joined pieces, because word order and plural forms differ
 * between the languages.
 */
const TEXTS = {
  en: {
    sharedWith: (names: string) => `Shared with ${names}`,
    notEmailed: (names: string) => `No email reached ${names}`,
    manage: 'Manage',
    label: 'Send the notes',
    // English needs its own sentence for one person; the Chinese one below fits any number.
    question: (people: number) =>
      people === 1
        ? 'Send the notes to the person in the invite?'
        : `Send the notes to the ${people} people in the invite?`,
    choice: 'Send the notes to those who were there?',
    dismiss: 'Dismiss',
    review: 'Review & send',
    // The plural is enough, because the long form is used only above six people and so leaves at
    // least four others.
    andOthers: (names: string, others: number) => `${names} and ${others} others`,
    outside: ' (outside)',
  },
  zh: {
    sharedWith: (names: string) => `已分享给 ${names}`,
    notEmailed: (names: string) => `给 ${names} 的邮件没有发出`,
    manage: '管理',
    label: '发送会议纪要',
    question: (people: number) => `把会议纪要发给受邀的 ${people} 个人？`,
    choice: '把会议纪要发给到场的人？',
    dismiss: '不用了',
    review: '查看并发送',
    andOthers: (names: string, others: number) => `${names}，另有 ${others} 人`,
    outside: '（外部）',
  },
}

interface NotesOfferProps {
  /** Null while it loads. */
  plan: NotesPlan | null
  /**
   * With null or an empty list of recipients, the component goes on to the offer.
   */
  share: ShareRecord | null
  onReview: () => void
  onDismiss: () => void
}

/** Says who has the meeting's notes. If nobody has them yet, offers to send them to the people in the calendar event. */
export function NotesOffer({ plan, share, onReview, onDismiss }: NotesOfferProps) {
  const language = useLanguage()
  const texts = TEXTS[language]
  if (share && share.recipients.length > 0) {
    // While the plan is null there are no known people to take names from, but the line is shown
    // all the same.
    const known = plan ? [...plan.invitees, ...plan.others] : []
    // Built once from all recipients and then used for both groups, so reached and missed people
    // are named from the same list.
    const namesOf = firstNames(share.recipients, known, 4, language)
    const reached = namesOf(share.people.filter(({ sentAt }) => sentAt))
    // Anyone without a time of sending counts as missed, whether or not an error was recorded.
    const missed = namesOf(share.people.filter(({ sentAt }) => !sentAt))
    // One missed person is enough to turn the dot red. A group with no text is filtered out, so
    // the separator stands only between two sentences that are both there.
    return (
      <p className="wrap-anywhere text-muted">
        <span
          aria-hidden
          className={classes('mr-2 inline-block size-2 rounded-full', missed ? 'bg-danger' : 'bg-success')}
        />
        {[reached && texts.sharedWith(reached), missed && texts.notEmailed(missed)]
          .filter(Boolean)
          .join(' · ')}
        {share.updatedAt && ` · ${shortDateIn(language, share.updatedAt)}`}{' '}
        <LinkButton onClick={onReview}>{texts.manage}</LinkButton>
      </p>
    )
  }
  // Past this line the plan is not null, which the code below relies on.
  if (!plan?.offer) return null
  // They were invited to an event at the same time, and may have been in another meeting.
  const isUnsure = plan.invitees.length === 0
  // Without invitees the card falls back to the others and asks a more careful question that gives
  // no number.
  const people = (isUnsure ? plan.others : plan.invitees).map(({ name, email = '' }) => ({ name, email }))
  // The empty string stands for a missing address, which is not treated as outside.
  const isElsewhere = ({ email }: Person) => email !== '' && isOutside(email, plan.ownDomain)
  return (
    <section
      aria-label={texts.label}
      className="flex flex-wrap items-center gap-x-4 gap-y-3 rounded-lg border border-line bg-card px-4 py-3 shadow-card"
    >
      <Marks people={people} isElsewhere={isElsewhere} />
      <div className="min-w-60 flex-1">
        <h2 className="font-semibold text-ink">{isUnsure ? texts.choice : texts.question(people.length)}</h2>
        <p className="mt-0.5 text-sm wrap-anywhere text-muted">{namesLine(people, isElsewhere, language)}</p>
      </div>
      <div className="ml-auto flex gap-2">
        <Button variant="quiet" onClick={onDismiss}>
          {texts.dismiss}
        </Button>
        <Button icon={<Mail size={14} />} onClick={onReview}>
          {texts.review}
        </Button>
      </div>
    </section>
  )
}

const MAX_MARKS = 5

function Marks({ people, isElsewhere }: { people: Person[]; isElsewhere: (person: Person) => boolean }) {
  // One place is given up for the counter when not everybody fits: 8 people give 4 marks and "+4",
  // while exactly 5 are all drawn.
  const shown = people.length > MAX_MARKS ? MAX_MARKS - 1 : MAX_MARKS
  // Can be negative, as 2 - 5 = -3 for two people, so only values above zero are drawn.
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
/**
 * Must stay below MAX_NAMED, or the count of others could reach zero.
 */
const NAMED_OF_MANY = 3

/**
 * Names people by name or address, joined with the separator of the given language.
 */
function namesLine(
  people: Person[],
  isElsewhere: (person: Person) => boolean,
  language: InterfaceLanguage,
): string {
  const texts = TEXTS[language]
  const comma = BETWEEN_NAMES[language]
  // Six people are all named, with a mark on those outside; seven become three names and 4 others,
  // without such marks.
  if (people.length > MAX_NAMED) {
    const first = people.slice(0, NAMED_OF_MANY).map(nameOrAddress).join(comma)
    return texts.andOthers(first, people.length - NAMED_OF_MANY)
  }
  return people
    .map((person) => nameOrAddress(person) + (isElsewhere(person) ? texts.outside : ''))
    .join(comma)
}
