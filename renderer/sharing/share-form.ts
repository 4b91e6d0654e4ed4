// Giving other people a copy of a page or of a meeting's recap: who has it, who gets it next, and on which terms. A later
// send only changes what the user has changed.

import { createStore } from 'zustand'
import type { NotesPlan, ShareOptions, ShareRecord, ShareTarget } from '../../src/shared/contract/sharing.ts'
import { counted } from '../../src/shared/counts.ts'
import { shortDate } from '../../src/shared/dates/day-labels.ts'
import { sourceKeyOf } from '../../src/shared/knowledge/share-target.ts'
import { friendlyError } from '../app/error-text.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import type { Person } from './people-names.ts'
import { NOTE_CHARS } from './sending.ts'
import { createTyping, NOTHING_TYPED, type Typed } from './typed-people.ts'
import { forgetUnsent, keepUnsent, unsentFor } from './unsent-forms.ts'

export type SharePerson = ShareRecord['people'][number]

/** When the links stop working. */
const EXPIRY_DAYS = { never: null, '7': 7, '30': 30, '90': 90 }
export type Expiry = 'keep' | keyof typeof EXPIRY_DAYS

export interface ShareForm extends Typed {
  /** null until something was shared. */
  record: ShareRecord | null
  /** The addresses that get it next. */
  added: string[]
  /** null until the one of last time is known. */
  senderName: string | null
  /** What the user has changed here; all else stays as the record has it. */
  message?: string
  requireVerify?: boolean
  expiry?: Expiry
  includeNotes: boolean
  includeTranscript: boolean
  /** What the core is doing: "send", or something about the person with this address. */
  busy: string | null
  /** Those who have just been sent it. */
  justSent: SharePerson[] | null
  /** Offers to send a meeting's notes in place of a link. */
  plan: NotesPlan | null
}

export interface ShareProps {
  target: ShareTarget
  /** How it is shared now; null when it isn't. */
  existing: ShareRecord | null
  /** What is known already of whom the meeting's notes can go to. */
  knownPlan?: NotesPlan | null
  onClose: () => void
  /** With null once nobody has it any more. */
  onDone: (record: ShareRecord | null) => void
}

export function createShareForm({ target, existing, knownPlan = null, onClose, onDone }: ShareProps) {
  const sourceKey = sourceKeyOf(target)
  const { note, ...before } = unsentFor(sourceKey)
  // Somebody may have got it meanwhile, and must not get it twice.
  const added = (before.added ?? []).filter((email) => !existing?.recipients.includes(email))
  const store = createStore<ShareForm>(() => ({
    ...NOTHING_TYPED,
    record: existing,
    added,
    senderName: before.senderName ?? null,
    ...(note && { message: note }),
    includeNotes: existing?.includeNotes === true,
    includeTranscript: existing?.includeTranscript === true,
    busy: null,
    justSent: null,
    plan: existing || added.length > 0 || !canSendNotes(knownPlan) ? null : knownPlan,
  }))
  const { getState, setState } = store
  const typing = createTyping(store, { restMs: 180 })
  let isOpen = true
  let hasAllOptions = false

  function isUntouched(): boolean {
    const form = getState()
    const isBlank = !form.text && form.added.length === 0 && form.message === (note || undefined)
    return isBlank && !form.record && !form.busy && !hasAllOptions
  }

  function setAdded(added: string[]): void {
    keepUnsent(sourceKey, { added })
    setState({ added })
  }

  function add(addresses: string[]): void {
    const { record, added } = getState()
    const isNew = (email: string) => !record?.recipients.includes(email)
    setAdded([...new Set([...added, ...addresses.filter(isNew)])])
  }

  /** Whether there was nothing wrong with what was typed. */
  function takeTyped(): boolean {
    const addresses = typing.take()
    if (addresses && addresses.length > 0) add(addresses)
    return addresses !== null
  }

  function take(record: ShareRecord): void {
    setState({ record })
    onDone(record)
  }

  /** Closed while the core was busy, the form can't say any more what has become of it. */
  function fail(error: unknown): void {
    const fallback = "Couldn't share that right now."
    if (isOpen) setState({ error: friendlyError(error, fallback) })
    else showFailure(error, fallback)
  }

  async function about(person: SharePerson, act: (id: string) => Promise<void>): Promise<void> {
    const { record, busy } = getState()
    if (!record || busy) return
    setState({ busy: person.email })
    await act(record.id).catch((error) => showFailure(error, "Couldn't do that right now."))
    setState({ busy: null })
  }

  return {
    store,
    type: typing.type,
    closeList: typing.closeList,
    takeTyped,

    /** Asks for what the form begins with; answers the function that tells it is closed. */
    start(): () => void {
      isOpen = true
      ombrel.share.senderName().then(
        (name) => setState(({ senderName }) => ({ senderName: senderName ?? name })),
        () => setState(({ senderName }) => ({ senderName: senderName ?? '' })),
      )
      if (target.kind === 'meeting' && !existing) {
        ombrel.notes.plan(target.id).then(
          // Whoever has begun to fill in this form goes on with it.
          (plan) => canSendNotes(plan) && isUntouched() && setState({ plan }),
          () => {},
        )
      }
      return () => {
        isOpen = false
      }
    },

    /** Leaves the notes' own form for the one with all options. */
    showAllOptions(): void {
      hasAllOptions = true
      setState({ plan: null, message: unsentFor(sourceKey).note })
    },
    /** The notes went out as an e-mail. */
    takeNotesSent(record: ShareRecord): void {
      setState({ plan: null, message: undefined, justSent: record.people })
      take(record)
    },

    pick({ email }: Person): void {
      typing.type('')
      add([email])
    },
    removeAdded: (email: string) => setAdded(getState().added.filter((other) => other !== email)),

    writeName(senderName: string): void {
      keepUnsent(sourceKey, { senderName })
      setState({ senderName })
    },

    writeMessage(text: string): void {
      const message = text.slice(0, NOTE_CHARS)
      keepUnsent(sourceKey, { note: message })
      setState({ message })
    },

    async send(): Promise<void> {
      if (getState().busy || !takeTyped()) return
      const { added, record: before } = getState()
      if (added.length === 0 && !before) return setState({ error: 'Add at least one email address.' })
      setState({ busy: 'send', error: null })
      // An e-mail that has arrived can't be changed any more: who has it gets another.
      const recipients = added.length === 0 && before?.notesEmail ? before.recipients : added
      try {
        const record = await ombrel.share.send(
          withChoices(target, getState()),
          recipients,
          optionsOf(getState()),
        )
        forgetUnsent(sourceKey)
        setState({ added: [], message: undefined, requireVerify: undefined, expiry: undefined })
        take(record)
        if (recipients.length === 0) {
          showActionToast('Shared copy updated')
          if (isOpen) onClose()
        } else {
          const people = record.people.filter(({ email }) => recipients.includes(email))
          setState({ justSent: people })
          tellSent(people, isOpen, record.notesEmail)
        }
      } catch (error) {
        fail(error)
      }
      setState({ busy: null })
    },

    resend: (person: SharePerson) =>
      about(person, async (id) => {
        // An e-mail that holds the notes is written anew, with what was corrected since.
        const record = getState().record?.notesEmail
          ? await ombrel.share.send(target, [person.email], {})
          : await ombrel.share.resend(id, person.email)
        take(record)
        const isSent = record.people.some(({ email, sentAt }) => email === person.email && sentAt)
        if (isSent) showActionToast(`Sent again to ${person.email}`)
        else showActionToast(`Couldn't email ${person.email} — copy the link instead`, 'warning')
      }),

    remove: (person: SharePerson) =>
      about(person, async (id) => {
        const record = await ombrel.share.removeRecipient(id, person.email)
        if (record) {
          take(record)
          showActionToast(`Removed ${person.email}`)
          return
        }
        onDone(null)
        showActionToast('Stopped sharing')
        if (isOpen) onClose()
      }),
  }
}

export type ShareDialogForm = ReturnType<typeof createShareForm>

/** A meeting that has minutes, and people to whom they can go. */
function canSendNotes(plan: NotesPlan | null): boolean {
  return plan?.hasSummary === true && plan.invitees.length + plan.others.length > 0
}

/** Notes that were sent as an e-mail stay one, and keep what they had. */
function withChoices(
  target: ShareTarget,
  {
    record,
    includeNotes,
    includeTranscript,
  }: Pick<ShareForm, 'record' | 'includeNotes' | 'includeTranscript'>,
): ShareTarget {
  const isChoice = target.kind === 'meeting' && !record?.notesEmail
  return isChoice ? { ...target, includeNotes, includeTranscript } : target
}

type Choices = Pick<ShareForm, 'record' | 'senderName' | 'message' | 'requireVerify' | 'expiry'>

/** Everything at the first send, later what was changed. */
export function optionsOf(form: Choices): ShareOptions {
  const isFirst = !form.record
  const message = form.message ?? (isFirst ? '' : undefined)
  const requireVerify = form.requireVerify ?? (isFirst ? false : undefined)
  const expiry = form.expiry ?? (isFirst ? 'never' : 'keep')
  return {
    ...(form.senderName !== null && { senderName: form.senderName }),
    ...(message !== undefined && { message }),
    ...(requireVerify !== undefined && { requireVerify }),
    ...(expiry !== 'keep' && { expiresDays: EXPIRY_DAYS[expiry] }),
  }
}

export function expiryChoices(record: ShareRecord | null): { value: Expiry; label: string }[] {
  const kept = record?.expiresAt && {
    value: 'keep' as const,
    label: `${shortDate(record.expiresAt)} (as set)`,
  }
  return [
    ...(kept ? [kept] : []),
    { value: 'never', label: 'never' },
    { value: '7', label: 'in 7 days' },
    { value: '30', label: 'in 30 days' },
    { value: '90', label: 'in 90 days' },
  ]
}

function tellSent(people: SharePerson[], isShown: boolean, isNotes = false): void {
  const missed = people.filter(({ sentAt }) => !sentAt)
  // The form lists them, while it is open.
  if (missed.length > 0) {
    if (!isShown) showActionToast("Some emails didn't go out — open Share to see whose", 'warning')
  } else {
    const to = people.length === 1 ? people[0]!.email : counted(people.length, 'person', 'people')
    const what = isNotes ? 'Notes' : people.length === 1 ? 'Invitation' : 'Invitations'
    showActionToast(`${what} sent to ${to}`)
  }
}

interface PersonState {
  text: string
  tone: 'good' | 'muted' | 'danger'
}

/** What has become of the e-mail to somebody. */
export function personState(person: SharePerson, isEmailOnly = false): PersonState {
  const { openedAt, installed, sentAt, sendError } = person
  if (openedAt) return { text: `Opened ${shortDate(openedAt)}`, tone: 'good' }
  if (installed) return { text: 'Has Ombrel', tone: 'good' }
  if (sentAt) return { text: 'Email sent', tone: 'muted' }
  if (!sendError) return { text: 'Not emailed yet', tone: 'danger' }
  const advice = isEmailOnly ? sendError : 'copy the link and send it yourself'
  return { text: `Email not sent — ${advice}`, tone: 'danger' }
}
