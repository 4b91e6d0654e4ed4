// The form that shares a copy of a page or of a meeting's recap: who has it, who gets it next, and with which options. When
// something is shared already, sending again changes only the options that the user has changed.

import { createStore } from 'zustand'
import type { NotesPlan } from '../../src/shared/contract/notes.ts'
import type { ShareOptions, SharePerson, ShareRecord, ShareTarget } from '../../src/shared/contract/share.ts'
import { counted } from '../../src/shared/counts.ts'
import { hasExpired } from '../../src/shared/has-expired.ts'
import { sourceKeyOf } from '../../src/shared/knowledge/share-target.ts'
import { friendlyError } from '../app/error-text.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import { NOTE_CHARS } from './notes/notes-form.ts'
import type { Person } from './people-names.ts'
import { EXPIRY_DAYS, type Expiry, STOPPED, updatedWords } from './share-words.ts'
import { createTyping, NOTHING_TYPED, type Typed } from './typed-people.ts'
import { forgetUnsent, keepUnsent, unsentFor } from './unsent-forms.ts'

const TEXTS = {
  en: {
    notShared: "Couldn't share that right now.",
    notDone: "Couldn't do that right now.",
    nobody: 'Add at least one email address.',
    sentAgain: (email: string) => `Sent again to ${email}`,
    notSentAgain: (email: string) => `Couldn't email ${email} — copy the link instead`,
    removed: (email: string) => `Removed ${email}`,
    missed: "Some emails didn't go out — open Share to see whose",
    notesSent: (to: string) => `Notes sent to ${to}`,
    invited: (to: string, count: number) => `${count === 1 ? 'Invitation' : 'Invitations'} sent to ${to}`,
    people: (count: number) => counted(count, 'person', 'people'),
  },
  zh: {
    notShared: '暂时没能分享。',
    notDone: '暂时没能完成。',
    nobody: '请至少填写一个邮箱地址。',
    sentAgain: (email: string) => `已重新发给 ${email}`,
    notSentAgain: (email: string) => `给 ${email} 的邮件没有发出——请改为复制链接`,
    removed: (email: string) => `已移除 ${email}`,
    missed: '有些邮件没有发出——打开「分享」查看是谁的',
    notesSent: (to: string) => `会议纪要已发给 ${to}`,
    invited: (to: string) => `邀请已发给 ${to}`,
    people: (count: number) => `${count} 人`,
  },
}
const texts = () => TEXTS[languageNow()]

export interface ShareFormState extends Typed {
  /** Null while the page or meeting is not shared. */
  record: ShareRecord | null
  /** The addresses to which the next click on "Send" shares it. */
  added: string[]
  /** Null until the name that was used last time is loaded. */
  senderName: string | null
  /** An option that the user has changed in this form; undefined leaves it as the record has it. So do the next two. */
  message?: string
  requireVerify?: boolean
  expiry?: Expiry
  includeNotes: boolean
  includeTranscript: boolean
  /** The request that is running: "send", or the address of the person whom it is about. */
  busy: string | null
  /** The people to whom it has just been sent. */
  justSent: SharePerson[] | null
  /** When set, the dialog offers to send the meeting's notes by email instead of sharing a link. */
  plan: NotesPlan | null
}

export interface ShareProps {
  target: ShareTarget
  /** Null when the target is not shared yet. */
  existing: ShareRecord | null
  /** Who can get the meeting's notes, if the caller has loaded that already. */
  knownPlan?: NotesPlan | null
  onClose: () => void
  /** Called after each change, with null when the target is no longer shared with anybody. */
  onDone: (record: ShareRecord | null) => void
}

export function createShareForm({ target, existing: given, knownPlan = null, onClose, onDone }: ShareProps) {
  // The window may have been open since before the links expired.
  const existing = given && !hasExpired(given.expiresAt) ? given : null
  const sourceKey = sourceKeyOf(target)
  const { note, ...before } = unsentFor(sourceKey)
  // Somebody in the draft may have got it meanwhile, and must not get it twice.
  const added = (before.added ?? []).filter((email) => !existing?.recipients.includes(email))
  const store = createStore<ShareFormState>(() => ({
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

  /** Adds the typed addresses. Returns false, and shows an error, if something typed is no address. */
  function takeTyped(): boolean {
    const addresses = typing.take()
    if (addresses && addresses.length > 0) add(addresses)
    return addresses !== null
  }

  function showRecord(record: ShareRecord): void {
    setState({ record })
    onDone(record)
  }

  /** Shows the error in the form, or in a toast if the user has closed the form meanwhile. */
  function showError(error: unknown): void {
    const fallback = texts().notShared
    if (isOpen) setState({ error: friendlyError(error, fallback) })
    else showFailure(error, fallback)
  }

  /** Runs one request about a person. Does nothing while another request is running. */
  async function runFor(person: SharePerson, act: (id: string) => Promise<void>): Promise<void> {
    const { record, busy } = getState()
    if (!record || busy) return
    setState({ busy: person.email })
    await act(record.id).catch((error) => showFailure(error, texts().notDone))
    setState({ busy: null })
  }

  return {
    store,
    type: typing.type,
    closeList: typing.closeList,
    takeTyped,

    /** Loads what the form begins with. Returns a function to call when the form is closed. */
    start(): () => void {
      isOpen = true
      ombrel.share.senderName().then(
        (name) => setState(({ senderName }) => ({ senderName: senderName ?? name })),
        () => setState(({ senderName }) => ({ senderName: senderName ?? '' })),
      )
      if (target.kind === 'meeting' && !existing) {
        ombrel.notes.plan(target.id).then(
          // A user who has begun to fill in this form keeps it.
          (plan) => canSendNotes(plan) && isUntouched() && setState({ plan }),
          () => {},
        )
      }
      return () => {
        isOpen = false
      }
    },

    /** Replaces the form that sends the notes with this one, which has all options. */
    showAllOptions(): void {
      hasAllOptions = true
      setState({ plan: null, message: unsentFor(sourceKey).note })
    },
    /** Called when the notes were sent by email. */
    showNotesSent(record: ShareRecord): void {
      setState({ plan: null, message: undefined, justSent: record.people })
      showRecord(record)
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
      if (added.length === 0 && !before) return setState({ error: texts().nobody })
      setState({ busy: 'send', error: null })
      // Notes that were sent by email can't be changed afterwards, so everybody gets another email.
      const recipients = added.length === 0 && before?.notesEmail ? before.recipients : added
      try {
        const record = await ombrel.share.send(
          withChoices(target, getState()),
          recipients,
          optionsOf(getState()),
        )
        forgetUnsent(sourceKey)
        setState({ added: [], message: undefined, requireVerify: undefined, expiry: undefined })
        showRecord(record)
        if (recipients.length === 0) {
          showActionToast(updatedWords(record, languageNow()))
          if (isOpen) onClose()
        } else {
          const people = record.people.filter(({ email }) => recipients.includes(email))
          setState({ justSent: people })
          showSentToast(people, isOpen, record.notesEmail)
        }
      } catch (error) {
        showError(error)
        // If the answer was lost, these people may have it all the same.
        const record = await ombrel.share.status(sourceKey).catch(() => null)
        if (record) {
          setAdded(getState().added.filter((email) => !record.recipients.includes(email)))
          showRecord(record)
        }
      }
      setState({ busy: null })
    },

    resend: (person: SharePerson) =>
      runFor(person, async (id) => {
        // An email with the notes is written again, so that it contains what was corrected since.
        const record = getState().record?.notesEmail
          ? await ombrel.share.send(target, [person.email], {})
          : await ombrel.share.resend(id, person.email)
        showRecord(record)
        const isSent = record.people.some(({ email, sentAt }) => email === person.email && sentAt)
        if (isSent) showActionToast(texts().sentAgain(person.email))
        else showActionToast(texts().notSentAgain(person.email), 'warning')
      }),

    remove: (person: SharePerson) =>
      runFor(person, async (id) => {
        const record = await ombrel.share.removeRecipient(id, person.email)
        if (record) {
          showRecord(record)
          showActionToast(texts().removed(person.email))
          return
        }
        onDone(null)
        showActionToast(STOPPED[languageNow()])
        if (isOpen) onClose()
      }),
  }
}

export type ShareForm = ReturnType<typeof createShareForm>

/** Whether the meeting has a summary, and people to whom the notes can be sent. */
function canSendNotes(plan: NotesPlan | null): boolean {
  return plan?.hasSummary === true && plan.invitees.length + plan.others.length > 0
}

/** Adds to a meeting which parts are shared. Notes that were sent by email keep the parts of the first email. */
function withChoices(
  target: ShareTarget,
  {
    record,
    includeNotes,
    includeTranscript,
  }: Pick<ShareFormState, 'record' | 'includeNotes' | 'includeTranscript'>,
): ShareTarget {
  const isChoice = target.kind === 'meeting' && !record?.notesEmail
  return isChoice ? { ...target, includeNotes, includeTranscript } : target
}

type Choices = Pick<ShareFormState, 'record' | 'senderName' | 'message' | 'requireVerify' | 'expiry'>

/** Returns all options for the first send, and later only those that the user has changed. */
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

function showSentToast(people: SharePerson[], isShown: boolean, isNotes = false): void {
  const missed = people.filter(({ sentAt }) => !sentAt)
  // While the form is open, it lists the people whom the email did not reach.
  if (missed.length > 0) {
    if (!isShown) showActionToast(texts().missed, 'warning')
  } else {
    const to = people.length === 1 ? people[0]!.email : texts().people(people.length)
    showActionToast(isNotes ? texts().notesSent(to) : texts().invited(to, people.length))
  }
}
