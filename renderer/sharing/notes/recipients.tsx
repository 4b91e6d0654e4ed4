/*
 * Shows who will get a meeting's notes as a row of chips, and lets the user change that list until
 * a send is under way. The recipients, the typed text and whether the field is open live in the
 * form's store, so the components read them with useStore and change them through the form's
 * methods. Folding, and whether the button Add takes the focus back, are local state. Adding runs
 * from that button to AddField, which passes typing and picks to the form and reports to
 * Recipients how it was closed.
 */
import { Plus } from 'lucide-react'
import { type KeyboardEvent, useState } from 'react'
import { useStore } from 'zustand'
import type { NotesPlan } from '../../../src/shared/contract/notes.ts'
import { counted } from '../../../src/shared/counts.ts'
import { focusAtOnce } from '../../ui/behaviour/keep-focus.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { useLanguage } from '../../ui/language.ts'
import { LinkButton } from '../../ui/link-button.tsx'
import { RemoveButton } from '../../ui/removable.tsx'
import { AddressBox } from '../address-box.tsx'
import { isOutside, nameOrAddress, orgLabel, type Person } from '../people-names.ts'
import { PersonMark } from '../person-mark.tsx'
import { countUnfolded, isPartOfName, type NotesForm, suggestionsFor } from './notes-form.ts'

/**
 * Both languages need the same keys and signatures, since the components look texts up with
 * TEXTS[useLanguage()] and have no fallback. The English count goes through counted to get
 * "person" or "people"; Chinese uses one form for both.
 */
const TEXTS = {
  en: {
    label: 'Who gets the notes',
    to: (people: number) => `To · ${counted(people, 'person', 'people')}`,
    removeOutsiders: (company: string) => `Remove everyone outside ${company}`,
    more: (people: number) => `+${people} more`,
    less: 'Show less',
    add: 'Add',
    clear: 'Clear all',
    aboutClearing: 'Start from nobody and add people one by one',
    notIncluded: (people: string[]) => `Not included: ${people.join(' · ')}`,
    outside: 'outside',
    remove: (name: string) => `Don't send to ${name}`,
    addSomebody: 'Add somebody',
  },
  zh: {
    label: '谁会收到会议纪要',
    to: (people: number) => `收件人 · ${people} 人`,
    removeOutsiders: (company: string) => `移除 ${company} 以外的人`,
    more: (people: number) => `另外 ${people} 人`,
    less: '收起',
    add: '添加',
    clear: '全部清除',
    aboutClearing: '清空后再逐个添加',
    notIncluded: (people: string[]) => `未包括：${people.join(' · ')}`,
    outside: '外部',
    remove: (name: string) => `不发给 ${name}`,
    addSomebody: '添加收件人',
  },
}

/**
 * With more recipients than this, the others hide behind a button "+3 more". On the narrow card, each takes a line, and what they get
 * must stay in view below.
 */
const FOLD_AT = { card: 3, dialog: 12 }

interface RecipientsProps {
  plan: NotesPlan
  form: NotesForm
  /**
   * The type comes from the keys of FOLD_AT, so a new layout starts with a limit there.
   */
  variant: keyof typeof FOLD_AT
}

/** The people who will get the notes. The user can remove and add some. */
export function Recipients({ plan, form, variant }: RecipientsProps) {
  const recipients = useStore(form.store, (sending) => sending.recipients)
  // A pending send locks the list: the buttons that remove, add and clear all depend on this flag,
  // while folding still works.
  const isPending = useStore(form.store, (sending) => sending.pending !== null)
  // Kept in the store and not here, since SendNotes opens the field too when its dialog starts
  // with nobody chosen.
  const isAdding = useStore(form.store, (sending) => sending.isAdding)
  const [isUnfolded, setUnfolded] = useState(false)
  /** Enter or a comma has closed the field, and the user may type on with the next address. */
  const [mayGoOn, setMayGoOn] = useState(false)
  const texts = TEXTS[useLanguage()]
  // How many chips show while folded. It is worked out even when unfolded, because the button
  // "Show less" appears just when folding would hide somebody.
  const least = countUnfolded(recipients.length, FOLD_AT[variant])
  // An end of undefined makes slice return the whole list. With 8 recipients and a `least` of 3,
  // the folded list shows 3 and the button says "+5 more"; unfolded, all 8 show and `folded` is
  // empty, which removes that button.
  const shown = recipients.slice(0, isUnfolded ? undefined : least)
  const folded = recipients.slice(shown.length)
  return (
    <section aria-label={texts.label}>
      {variant === 'dialog' && (
        <div className="mb-1.5 flex flex-wrap items-baseline justify-between gap-x-4 text-sm text-muted">
          <h3 className="font-medium text-ink">{texts.to(recipients.length)}</h3>
          {!isPending && recipients.some(({ email }) => isOutside(email, plan.ownDomain)) && (
            <LinkButton onClick={form.removeOutsiders}>
              {texts.removeOutsiders(orgLabel(plan.ownDomain!))}
            </LinkButton>
          )}
        </div>
      )}
      <ul className="flex flex-wrap items-center gap-1.5">
        {shown.map((person) => (
          <Recipient
            key={person.email}
            person={person}
            isOutside={isOutside(person.email, plan.ownDomain)}
            onRemove={isPending ? undefined : () => form.remove(person)}
          />
        ))}
        {folded.length > 0 && (
          <li>
            <Button
              variant="quiet"
              size="sm"
              title={folded.map(({ name, email }) => (name ? `${name} <${email}>` : email)).join('\n')}
              onClick={() => setUnfolded(true)}
            >
              {texts.more(folded.length)}
            </Button>
          </li>
        )}
        {isUnfolded && least < recipients.length && (
          <li>
            <Button variant="quiet" size="sm" onClick={() => setUnfolded(false)}>
              {texts.less}
            </Button>
          </li>
        )}
        {!isPending && (
          <li className={classes(isAdding && 'min-w-52 flex-1')}>
            {isAdding ? (
              <AddField plan={plan} form={form} onClose={setMayGoOn} />
            ) : (
              <Button
                ref={mayGoOn ? focusAtOnce : undefined}
                variant="quiet"
                size="sm"
                icon={<Plus size={13} />}
                onClick={form.openField}
                onKeyDown={(event) => isTyped(event) && form.openField()}
              >
                {texts.add}
              </Button>
            )}
          </li>
        )}
        {!isPending && recipients.length > 1 && (
          <li className="text-sm text-muted">
            <LinkButton
              title={texts.aboutClearing}
              onClick={() => {
                // Without this the list would stay unfolded, and a long one built up afterwards
                // would show in full at once.
                setUnfolded(false)
                form.clear()
              }}
            >
              {texts.clear}
            </LinkButton>
          </li>
        )}
      </ul>
      {variant === 'dialog' && plan.skipped.length > 0 && (
        <p className="mt-2 text-sm wrap-anywhere text-faint">{texts.notIncluded(plan.skipped)}</p>
      )}
    </section>
  )
}

/** Whether the key writes a character. The field that opens then gets it. */
const isTyped = ({ key, ctrlKey, metaKey }: KeyboardEvent) => /^\S$/u.test(key) && !ctrlKey && !metaKey

interface RecipientProps {
  person: Person
  isOutside: boolean
  /**
   * Left out while the notes are pending; a narrow spacer then takes the button's place.
   */
  onRemove?: () => void
}

function Recipient({ person, isOutside, onRemove }: RecipientProps) {
  // The address stands in for an empty name. The second line depends on person.name itself, so an
  // address without a name isn't shown twice.
  const name = nameOrAddress(person)
  const texts = TEXTS[useLanguage()]
  return (
    <li
      title={person.email}
      className="inline-flex max-w-full min-w-0 items-center gap-1.5 rounded-md bg-ink/5 py-1 pr-1 pl-1.5 text-ink"
    >
      <PersonMark person={person} isOutside={isOutside} />
      <span className="min-w-0">
        {/* An address is never cut off, since the user has to recognise it. */}
        <span className={classes('block', person.name ? 'truncate' : 'wrap-anywhere')}>{name}</span>
        {person.name && <span className="block text-xs wrap-anywhere text-muted">{person.email}</span>}
      </span>
      {isOutside && <span className="shrink-0 text-xs font-medium text-warning">{texts.outside}</span>}
      {onRemove ? (
        <RemoveButton name={name} title={texts.remove(name)} onRemove={onRemove} />
      ) : (
        <span className="w-0.5" />
      )}
    </li>
  )
}

interface AddFieldProps {
  plan: NotesPlan
  form: NotesForm
  onClose: (isByKey: boolean) => void
}

/**
 * The suggestions are worked out at each render from the text, the colleagues and the current
 * recipients. While the text is part of a name, Tab picks a suggestion; otherwise it isn't claimed
 * for that.
 */
function AddField({ plan, form, onClose }: AddFieldProps) {
  const texts = TEXTS[useLanguage()]
  const text = useStore(form.store, (sending) => sending.text)
  const colleagues = useStore(form.store, (sending) => sending.colleagues)
  const recipients = useStore(form.store, (sending) => sending.recipients)
  // Tells Recipients how the field was closed, because that decides whether the returning button
  // Add takes the focus. After Enter it does, so the next character typed opens the field again;
  // after leaving it doesn't, since that would pull the focus back from where the user went.
  // Escape goes to cancelField instead and leaves that flag as it was.
  const close = (isByKey: boolean) => {
    onClose(isByKey)
    form.closeField()
  }
  return (
    <AddressBox
      label={texts.addSomebody}
      placeholder="name@company.com"
      text={text}
      onType={form.type}
      suggestions={suggestionsFor(plan, { text, colleagues, recipients })}
      onPick={form.pick}
      isName={isPartOfName(text)}
      onEnter={() => close(true)}
      onLeave={() => close(false)}
      onEscape={form.cancelField}
      autoFocus
      opensOnFocus
      picksOnTab={isPartOfName(text)}
    />
  )
}
