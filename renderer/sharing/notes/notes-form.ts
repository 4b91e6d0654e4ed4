// The form that sends a meeting's notes by email: to whom, which parts, and the few seconds in which the user can undo it. The
// core sends them and tells every window, so a send that was started in one window can be undone in another.

import { createStore } from 'zustand'
import type { NotesPlan, PendingNotes } from '../../../src/shared/contract/notes.ts'
import type { NotesSections, ShareRecord } from '../../../src/shared/contract/share.ts'
import { sourceKeyOf } from '../../../src/shared/knowledge/share-target.ts'
import { isEmailAddress } from '../../../src/shared/meetings/invitees.ts'
import { USUAL_NOTES } from '../../../src/shared/meetings/usual-notes.ts'
import { friendlyError } from '../../app/error-text.ts'
import { together } from '../../app/subscriptions.ts'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { isOutside, type Person } from '../people-names.ts'
import { addressesIn, createTyping, matches, NOTHING_TYPED, type Typed } from '../typed-people.ts'
import { forgetUnsent, keepUnsent, unsentFor } from '../unsent-forms.ts'

export const MAX_PEOPLE = 20
export const NOTE_CHARS = 500
const SUGGESTED = 8

const TEXTS = {
  en: {
    nobody: 'Pick at least one person.',
    notSent: "Couldn't send the notes right now.",
    tooLate: 'Already on its way — too late to undo.',
  },
  zh: {
    nobody: '请至少选择一个人。',
    notSent: '暂时没能发出会议纪要。',
    tooLate: '已经在发送了，来不及撤销。',
  },
}
const texts = () => TEXTS[languageNow()]

export interface NotesFormState extends Typed {
  recipients: Person[]
  /** The field in which the user adds people is open. */
  isAdding: boolean
  sections: NotesSections
  note: string
  lang: string
  copyToSelf: boolean
  /** The request to send is on its way to the core. */
  isAsking: boolean
  pending: PendingNotes | null
  /** The id of the send that was started in this form. `recipients` are the people of this send only. */
  ownId: string | null
  notice: string | null
  sent: ShareRecord | null
}

interface Suggestion extends Person {
  hasDeclined?: boolean
}

export function createNotesForm(plan: NotesPlan, onSent?: (record: ShareRecord) => void) {
  const { meetingId } = plan
  const sourceKey = sourceKeyOf({ kind: 'meeting', id: meetingId })
  const before = unsentFor(sourceKey)
  const store = createStore<NotesFormState>(() => ({
    ...NOTHING_TYPED,
    recipients: before.recipients ?? withAddresses(plan.invitees),
    isAdding: false,
    sections: USUAL_NOTES,
    note: before.note ?? '',
    lang: plan.lang,
    copyToSelf: true,
    isAsking: false,
    pending: null,
    ownId: null,
    notice: null,
    sent: null,
  }))
  const { getState, setState } = store
  const typing = createTyping(store, { restMs: 150, latestMs: 1500 })
  /** Ids of sends that were undone or are finished. An answer that comes late must not show them again. */
  const finished = new Set<string>()

  function showPending(pending: PendingNotes | null): void {
    if (pending?.meetingId === meetingId && !finished.has(pending.pendingId)) setState({ pending })
  }

  function end(pendingId: string): void {
    finished.add(pendingId)
    if (getState().pending?.pendingId === pendingId) setState({ pending: null, notice: null })
  }

  function setRecipients(recipients: Person[]): void {
    // An empty list is not remembered: after removing everybody by mistake, the user gets them back by opening the form again.
    keepUnsent(sourceKey, { recipients: recipients.length > 0 ? recipients : undefined })
    setState({ recipients })
  }

  function add(people: Person[]): void {
    if (people.length > 0) setRecipients(withoutDuplicates([...getState().recipients, ...people]))
  }

  /** Adds the typed addresses. Returns false, and shows an error, if something typed is no address. */
  function takeTyped(): boolean {
    const addresses = typing.take()
    if (addresses) add(addresses.map((email) => ({ name: '', email })))
    return addresses !== null
  }

  return {
    store,
    type: typing.type,

    /** Listens to what the core says about sends. Returns a function that stops listening. */
    start(): () => void {
      ombrel.notes.pending(meetingId).then(showPending, () => {})
      return together(
        ombrel.notes.onQueued(showPending),
        ombrel.notes.onCancelled(({ pendingId }) => end(pendingId)),
        ombrel.notes.onSent((outcome) => {
          if (outcome.meetingId !== meetingId) return
          end(outcome.pendingId)
          if (!outcome.record) return setState({ error: outcome.error })
          forgetUnsent(sourceKey)
          setState({ sent: outcome.record, error: null })
          onSent?.(outcome.record)
        }),
      )
    },

    remove: (person: Person) => setRecipients(getState().recipients.filter((other) => other !== person)),
    removeOutsiders: () =>
      setRecipients(getState().recipients.filter(({ email }) => !isOutside(email, plan.ownDomain))),
    clear(): void {
      setRecipients([])
      setState({ isAdding: true })
    },

    openField: () => setState({ isAdding: true }),
    /** Adds the typed people. The field stays open if something typed is no address. */
    closeField(): void {
      if (takeTyped()) setState({ isAdding: false })
    },
    cancelField(): void {
      typing.type('')
      setState({ isAdding: false })
    },
    pick({ name, email }: Person): void {
      typing.type('')
      add([{ name, email }])
    },

    writeNote(text: string): void {
      const note = text.slice(0, NOTE_CHARS)
      keepUnsent(sourceKey, { note })
      setState({ note })
    },

    async send(): Promise<void> {
      if (getState().pending || getState().isAsking || !takeTyped()) return
      const { recipients, sections, note, lang, copyToSelf } = getState()
      if (recipients.length === 0) return setState({ error: texts().nobody })
      if (recipients.length > MAX_PEOPLE) return
      setState({ isAdding: false, error: null, notice: null, isAsking: true })
      try {
        const pending = await ombrel.notes.send({
          meetingId,
          recipients: recipients.map(({ email }) => email),
          sections,
          ...(note.trim() && { message: note.trim() }),
          lang,
          copyToSelf,
        })
        setState({ ownId: pending.pendingId })
        showPending(pending)
      } catch (error) {
        setState({ error: friendlyError(error, texts().notSent) })
      }
      setState({ isAsking: false })
    },

    async undo(): Promise<void> {
      const { pending } = getState()
      if (!pending) return
      const isInTime = await ombrel.notes.cancel(pending.pendingId).catch(() => false)
      if (isInTime) end(pending.pendingId)
      else if (getState().pending) setState({ notice: texts().tooLate })
    },
  }
}

export type NotesForm = ReturnType<typeof createNotesForm>

function withAddresses(people: NotesPlan['invitees']): Person[] {
  return withoutDuplicates(people.flatMap(({ name, email }) => (email ? [{ name, email }] : [])))
}

function withoutDuplicates(people: Person[]): Person[] {
  return people.filter(({ email }, at) => people.findIndex((other) => other.email === email) === at)
}

/** Counts the people who would get the notes now, including those whose address is still in the field. */
export function countPeople({ recipients, text }: Pick<NotesFormState, 'recipients' | 'text'>): number {
  return new Set([...recipients.map(({ email }) => email), ...addressesIn(text)]).size
}

/** Returns people who match the typed text: first those of the meeting, then colleagues. */
export function suggestionsFor(
  plan: NotesPlan,
  { text, colleagues, recipients }: Pick<NotesFormState, 'text' | 'colleagues' | 'recipients'>,
): Suggestion[] {
  const query = text.trim().toLowerCase()
  const declined = withAddresses(plan.declined).map((person) => ({ ...person, hasDeclined: true }))
  const known = [...withAddresses([...plan.invitees, ...plan.others]), ...declined]
  const invited = known.filter((person) => matches(person, query))
  const isNew = ({ email }: Person) => !recipients.some((recipient) => recipient.email === email)
  return withoutDuplicates([...invited, ...colleagues])
    .filter(isNew)
    .slice(0, SUGGESTED)
}

/** Whether the text is part of a name and not an address, so that Enter picks the first suggestion. */
export function isPartOfName(text: string): boolean {
  return text.trim() !== '' && !isEmailAddress(text.trim())
}

/** Returns how many people a list shows when the others are folded away. One person alone is never folded away. */
export function countUnfolded(count: number, foldAt: number): number {
  return count <= foldAt + 1 ? count : foldAt
}
