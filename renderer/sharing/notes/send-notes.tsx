/*
 * Lets the user send a meeting's notes by email, and follows the send from the choice of people to
 * the result. One form store drives the view: at first it shows recipients, choices and the send
 * button; a pending send replaces the choices and the button with a countdown; a finished record
 * replaces everything. SendNotes creates that store, and the parts below it read what they need
 * from it. The same component serves as a card in a page and as the content of a dialog, which
 * differ in header, spacing and how much is open at first.
 */
import { CircleCheck, X } from 'lucide-react'
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { NotesPlan, PendingNotes } from '../../../src/shared/contract/notes.ts'
import type { ShareRecord } from '../../../src/shared/contract/share.ts'
import { counted } from '../../../src/shared/counts.ts'
import { useNow } from '../../ui/behaviour/use-now.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { NotesChoices } from './notes-choices.tsx'
import { countPeople, createNotesForm, MAX_PEOPLE, type NotesForm } from './notes-form.ts'
import { pendingLine, sendingTo, sentLines } from './notes-words.ts'
import { Recipients } from './recipients.tsx'

const TEXTS = {
  en: {
    title: 'Send the notes to the invite',
    from: 'from your calendar',
    notNow: 'Not now',
    noSummary: "The summary is still being written — you can send it once it's done.",
    // `remove` is the number of people over the limit, not the number chosen: with 3 too many it
    // reads "remove 3 to send".
    tooMany: (remove: number) => `One send reaches at most ${MAX_PEOPLE} people — remove ${remove} to send.`,
    nobody: 'Pick someone to send to',
    send: (people: number) => `Send to ${counted(people, 'person', 'people')}`,
    undo: 'Undo',
    close: 'Close',
  },
  zh: {
    title: '把会议纪要发给受邀者',
    from: '来自你的日历',
    notNow: '以后再说',
    noSummary: '纪要还在写——写好后就可以发送。',
    tooMany: (remove: number) => `一次最多发给 ${MAX_PEOPLE} 人——请移除 ${remove} 人再发送。`,
    nobody: '请选择收件人',
    send: (people: number) => `发给 ${people} 人`,
    undo: '撤销',
    close: '关闭',
  },
}

interface SendNotesProps {
  plan: NotesPlan
  /** The form is a card in a page, or the content of a dialog. */
  variant: 'card' | 'dialog'
  onSent?: (record: ShareRecord) => void
  /** Opens the form that shares a link instead. */
  onMoreOptions?: () => void
  /**
   * The card's close buttons call it, both before a send and after the result. In the dialog
   * variant it has no effect, even when given.
   */
  onDismiss?: () => void
}

/** Sends a meeting's notes to the people who were in it. */
export function SendNotes({ plan, variant, onSent, onMoreOptions, onDismiss }: SendNotesProps) {
  // The form is created in the first render but lives through the later ones. Going through this
  // ref makes it call the onSent of the latest render, where a direct reference would keep the
  // first.
  const tell = useRef(onSent)
  tell.current = onSent
  // The initialiser runs on mounting, so the form keeps its state across renders. A changed `plan`
  // doesn't reach an existing form; for that, the component has to be mounted anew.
  const [form] = useState(() => {
    const created = createNotesForm(plan, (record) => tell.current?.(record))
    // Nobody is chosen when it isn't certain who was there. The field then offers the people on the invite.
    if (variant === 'dialog' && created.store.getState().recipients.length === 0) created.openField()
    return created
  })
  // The dialog shows the choices from the start. The card waits for onChoose, and nothing here
  // folds them again.
  const [isChoosing, setChoosing] = useState(variant === 'dialog')
  // Runs once after mounting. What start returns goes to React, which calls it on unmounting if it
  // is a function. start is passed on bare, so it can't rely on `this`.
  useEffect(form.start, [])
  // A pending send whose pendingId differs from ownId hides the recipients. They stay while
  // isAsking is true, since the form's own request is then still under way.
  const { pending, ownId, isAsking, sent } = useStore(form.store)
  const texts = TEXTS[useLanguage()]

  // Comes first, so the result is shown even if the store still holds a pending send.
  if (sent) {
    return (
      <Frame variant={variant}>
        <Sent record={sent} plan={plan} onClose={variant === 'card' ? onDismiss : undefined} />
      </Frame>
    )
  }
  // The notes may have been sent from another window, to other people than those in this form.
  const isSentElsewhere = pending !== null && pending.pendingId !== ownId && !isAsking
  return (
    <Frame variant={variant}>
      {variant === 'card' && (
        <header className="flex items-start justify-between gap-2">
          <div>
            <h2 className="font-semibold text-ink">{texts.title}</h2>
            <p className="text-sm text-faint">{texts.from}</p>
          </div>
          {onDismiss && !pending && !isAsking && <CloseButton label={texts.notNow} onClick={onDismiss} />}
        </header>
      )}
      {!isSentElsewhere && <Recipients {...{ plan, form, variant }} />}
      {pending ? (
        <PendingBar pending={pending} form={form} />
      ) : (
        <>
          <NotesChoices
            {...{ plan, form, variant, isChoosing, onMoreOptions }}
            onChoose={() => setChoosing(true)}
          />
          <SendRow plan={plan} form={form} variant={variant} />
        </>
      )}
    </Frame>
  )
}

/**
 * Wraps the form and the result alike, so the spacing stays the same when one replaces the other.
 */
function Frame({ variant, children }: { variant: SendNotesProps['variant']; children: ReactNode }) {
  return (
    <div
      className={classes(
        // The row with the button "Send" covers the lower edge, so a field that gets the focus scrolls to above that row.
        'grid grid-cols-1 **:scroll-mb-28',
        variant === 'card' ? 'gap-3' : 'gap-5',
      )}
    >
      {children}
    </div>
  )
}

function CloseButton({ label, onClick }: { label: string; onClick: () => void }) {
  return <IconButton label={label} size="sm" icon={<X size={14} />} onClick={onClick} />
}

interface SendRowProps {
  plan: NotesPlan
  form: NotesForm
  variant: SendNotesProps['variant']
}

function SendRow({ plan, form, variant }: SendRowProps) {
  // The limit, the label and the disabled state all use this one count, so they can't contradict
  // each other.
  const count = useStore(form.store, countPeople)
  const isAsking = useStore(form.store, (sending) => sending.isAsking)
  const error = useStore(form.store, (sending) => sending.error)
  // Zero or negative within the limit: exactly MAX_PEOPLE gives 0 and can be sent, two more give 2
  // and block the button.
  const tooMany = count - MAX_PEOPLE
  const texts = TEXTS[useLanguage()]
  return (
    <div
      className={classes(
        // In a long form this row stays at the lower edge and covers what scrolls below it.
        'sticky -mt-2 grid gap-2 bg-surface pt-2',
        variant === 'dialog' ? '-bottom-5 -mb-5 justify-items-end pb-5' : '-bottom-4 -mb-4 pb-4',
      )}
    >
      {!plan.hasSummary && <p className="text-sm text-muted">{texts.noSummary}</p>}
      {tooMany > 0 && <p className="text-sm text-danger">{texts.tooMany(tooMany)}</p>}
      {error && (
        <p role="alert" className="text-sm wrap-anywhere text-danger">
          {error}
        </p>
      )}
      <Button
        variant="primary"
        disabled={count === 0 || tooMany > 0 || !plan.hasSummary}
        busy={isAsking}
        onClick={() => void form.send()}
      >
        {count === 0 ? texts.nobody : texts.send(count)}
      </Button>
    </div>
  )
}

/**
 * pendingLine rounds up to whole seconds, so looking at the clock four times a second keeps the
 * number about a quarter of a second behind at most.
 */
const TICK_MS = 250

/**
 * The countdown isn't stored: it is worked out at each tick from the pending send and the clock.
 * With 3.2 s left it reads "in 4 s" and offers Undo; once the time is up or the send has begun,
 * the text ends in "…" and Undo is gone.
 */
function PendingBar({ pending, form }: { pending: PendingNotes; form: NotesForm }) {
  const notice = useStore(form.store, (sending) => sending.notice)
  const language = useLanguage()
  const texts = TEXTS[language]
  const { text, canUndo } = pendingLine(pending, useNow(TICK_MS).getTime(), language)
  return (
    <div>
      <div className="flex min-h-11 items-center justify-between gap-3 rounded-lg bg-ink/6 py-1.5 pr-1.5 pl-3 text-ink">
        {/* A screen reader gets a text without the countdown, which it would read out every second. */}
        <span aria-hidden>{text}</span>
        <span role="status" className="sr-only">
          {sendingTo(pending.count, language)}
        </span>
        {canUndo && <Button onClick={() => void form.undo()}>{texts.undo}</Button>}
      </div>
      {notice && (
        <p role="status" className="mt-1.5 text-sm text-muted">
          {notice}
        </p>
      )}
    </div>
  )
}

/**
 * A send can succeed in part, so both lines may show. The check mark needs at least one email that
 * went out.
 */
function Sent({ record, plan, onClose }: { record: ShareRecord; plan: NotesPlan; onClose?: () => void }) {
  const language = useLanguage()
  // The first entry with the same address and a name wins, so a name among the invitees goes
  // before one among the others. Somebody found in neither list appears by address.
  const { sent, failed } = sentLines(record, [...plan.invitees, ...plan.others], language)
  return (
    <div role="status" className="flex items-start gap-2">
      {sent && <CircleCheck size={16} aria-hidden className="mt-0.5 shrink-0 text-success" />}
      <div className="min-w-0 flex-1 wrap-anywhere">
        {sent && <p className="font-medium text-ink">{sent}</p>}
        {failed && <p className="mt-0.5 text-sm text-danger">{failed}</p>}
      </div>
      {onClose && <CloseButton label={TEXTS[language].close} onClick={onClose} />}
    </div>
  )
}
