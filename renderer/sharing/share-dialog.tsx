import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { counted } from '../../src/shared/counts.ts'
import { showActionToast } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { Dialog } from '../ui/overlays/dialog.tsx'
import { Removable } from '../ui/removable.tsx'
import { AddressBox } from './address-box.tsx'
import { isPartOfName, whatGoes } from './notes-form.ts'
import { PersonRow } from './person-row.tsx'
import { SendNotes } from './send-notes.tsx'
import { createShareForm, type ShareForm, type SharePerson, type ShareProps } from './share-form.ts'
import { ShareOptions } from './share-options.tsx'

/** Shares a page or a meeting's recap with other people, and shows who has it. */
export function ShareDialog({ title, ...props }: ShareProps & { title: string }) {
  const { target, onClose } = props
  const [form] = useState(() => createShareForm(props))
  useEffect(form.start, [])
  const { record, plan, busy, justSent } = useStore(form.store)

  if (plan) {
    return (
      <Dialog
        open
        onClose={onClose}
        width="md"
        title={plan.invitees.length > 0 ? 'Send the notes to everyone?' : 'Send the notes'}
        description={title}
      >
        <SendNotes
          plan={plan}
          variant="dialog"
          onSent={form.showNotesSent}
          onMoreOptions={form.showAllOptions}
        />
      </Dialog>
    )
  }
  const what = target.kind === 'page' ? 'page' : 'meeting'
  return (
    <Dialog
      open
      onClose={onClose}
      busy={busy !== null}
      title={record ? `Sharing this ${what}` : `Share this ${what}`}
      description={title}
      width="md"
      footer={
        justSent ? (
          <Button variant="primary" onClick={onClose}>
            Done
          </Button>
        ) : (
          <FormButtons form={form} onClose={onClose} />
        )
      }
    >
      {justSent ? (
        <JustSent people={justSent} isEmailOnly={record?.notesEmail === true} />
      ) : (
        <div className="grid grid-cols-1 gap-5">
          <WhoHasIt form={form} />
          <AddPeople form={form} onEscape={onClose} />
          <ShareOptions form={form} kind={target.kind} />
        </div>
      )}
    </Dialog>
  )
}

function FormButtons({ form, onClose }: { form: ShareForm; onClose: () => void }) {
  const { record, added, text, busy, error } = useStore(form.store)
  const isUpdate = record !== null && added.length === 0 && !text.trim()
  const update = record?.notesEmail
    ? `Send again to ${counted(record.recipients.length, 'person', 'people')}`
    : 'Update shared copy'
  return (
    <>
      {error && (
        <p role="alert" className="mr-auto min-w-0 self-center text-sm wrap-anywhere text-danger">
          {error}
        </p>
      )}
      <Button disabled={busy !== null} onClick={onClose}>
        {record ? 'Close' : 'Cancel'}
      </Button>
      <Button
        // Sending the e-mail again to everybody is not highlighted, so that nobody presses it to close the dialog.
        variant={isUpdate && record?.notesEmail ? undefined : 'primary'}
        busy={busy === 'send'}
        disabled={busy !== null}
        onClick={() => void form.send()}
      >
        {busy === 'send' ? 'Sending…' : isUpdate ? update : 'Send'}
      </Button>
    </>
  )
}

function WhoHasIt({ form }: { form: ShareForm }) {
  const { record, busy } = useStore(form.store)
  if (!record || record.recipients.length === 0) return null
  const isEmailOnly = record.notesEmail === true
  return (
    <section>
      <h3 className="mb-1 text-sm font-medium text-ink">Who has it</h3>
      {/* biome-ignore lint/a11y/noRedundantRoles: without bullets it is no list for Safari */}
      <ul role="list" className="divide-y divide-line">
        {record.people.map((person) => (
          <PersonRow
            key={person.email}
            person={person}
            busy={busy}
            emailOnly={isEmailOnly}
            onCopy={person.link && !isEmailOnly ? () => void copyLink(person) : undefined}
            onResend={() => void form.resend(person)}
            onRemove={() => void form.remove(person)}
          />
        ))}
      </ul>
    </section>
  )
}

function JustSent({ people, isEmailOnly }: { people: SharePerson[]; isEmailOnly: boolean }) {
  const hasMissed = people.some(({ sentAt }) => !sentAt)
  return (
    <section>
      <h3 className="mb-1 text-sm font-medium text-ink">Sent</h3>
      {/* biome-ignore lint/a11y/noRedundantRoles: without bullets it is no list for Safari */}
      <ul role="list" className="divide-y divide-line">
        {people.map((person) => (
          <PersonRow
            key={person.email}
            person={person}
            busy={null}
            emailOnly={isEmailOnly}
            onCopy={person.link && !isEmailOnly ? () => void copyLink(person) : undefined}
          />
        ))}
      </ul>
      {hasMissed && !isEmailOnly && (
        <p className="mt-2 text-sm text-muted">
          Some emails didn't go out. Copy the link and send it yourself — it works the same.
        </p>
      )}
    </section>
  )
}

async function copyLink({ link }: SharePerson): Promise<void> {
  if (!link) return
  try {
    await ombrel.clipboard.write(link)
    showActionToast('Link copied — it only works for this person')
  } catch {
    showActionToast("Couldn't copy the link — try again.", 'error')
  }
}

function AddPeople({ form, onEscape }: { form: ShareForm; onEscape: () => void }) {
  const { record, added, text, colleagues, org, busy } = useStore(form.store)
  const isNew = (email: string) => !record?.recipients.includes(email) && !added.includes(email)
  const suggestions = colleagues.filter(({ email }) => isNew(email))

  function press(key: string): boolean {
    const last = added.at(-1)
    if (key === 'Backspace' && !text && last) form.removeAdded(last)
    // A space completes an address, but belongs to the text of a name.
    const completesAddress = key === ' ' && text.trim() !== '' && !isPartOfName(text)
    if (completesAddress) form.takeTyped()
    return completesAddress
  }

  return (
    <section>
      <h3 className="mb-1.5 text-sm font-medium text-ink">{record ? 'Add people' : 'Send to'}</h3>
      <div className="flex flex-wrap gap-1.5">
        {added.map((email) => (
          <Removable key={email} name={email} onRemove={() => form.removeAdded(email)} />
        ))}
        <AddressBox
          label={record ? 'Add people' : 'Send to'}
          placeholder={added.length > 0 ? 'Add another…' : 'name@company.com'}
          text={text}
          onType={form.type}
          suggestions={suggestions}
          onPick={form.pick}
          isName={isPartOfName(text)}
          onEnter={form.takeTyped}
          onLeave={() => {
            if (suggestions.length === 0 && text.trim()) form.takeTyped()
          }}
          onEscape={() => {
            if (suggestions.length > 0) form.closeList()
            else if (!busy) onEscape()
          }}
          onKey={press}
          className="min-w-52 flex-1"
        />
      </div>
      <p className="mt-1.5 text-sm text-muted">
        {org && `Type a name to find people at ${org}, or any email address. `}
        {record?.notesEmail
          ? `They get the same notes email, nothing on a web page. ${record.sections ? `${whatGoes(record.sections)}.` : ''}`
          : 'Each person gets an email with their own link — no account needed. Read-only on their side; you can stop sharing any time.'}
        {record && !record.notesEmail && ' Who has it already gets it as it is now, too.'}
      </p>
    </section>
  )
}
