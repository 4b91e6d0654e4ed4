/*
 * Shares a page or a meeting with people by email and shows who has it already. ShareDialog mounts
 * the dialog once the target and its current share are known; OpenDialog then creates one form
 * store, which the sections below read and change. If the store holds a plan, the dialog shows the
 * email form for meeting notes, otherwise the form that adds people and sets options. When
 * justSent is set, a report replaces that second form. Results leave through onDone, which hands
 * over the record before it tells the caller.
 */
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import type { SharePerson } from '../../src/shared/contract/share.ts'
import { counted } from '../../src/shared/counts.ts'
import { copyText } from '../app/copy-text.ts'
import { Button } from '../ui/button.tsx'
import { languageNow, useLanguage } from '../ui/language.ts'
import { Dialog } from '../ui/overlays/dialog.tsx'
import { Removable } from '../ui/removable.tsx'
import { AddressBox } from './address-box.tsx'
import { isPartOfName } from './notes/notes-form.ts'
import { whatGoes } from './notes/notes-words.ts'
import { SendNotes } from './notes/send-notes.tsx'
import { PersonRow } from './person-row.tsx'
import { createShareForm, type ShareForm, type ShareProps } from './share-form.ts'
import { ShareOptions } from './share-options.tsx'
import { leftOutOf } from './share-words.ts'
import { showShareDialog, takeShare, useWhoHasIt } from './who-has-it.ts'

const TEXTS = {
  en: {
    sendToAll: 'Send the notes to everyone?',
    sendNotes: 'Send the notes',
    sharing: { page: 'Sharing this page', meeting: 'Sharing this meeting' },
    share: { page: 'Share this page', meeting: 'Share this meeting' },
    done: 'Done',
    sendAgain: (people: number) => `Send again to ${counted(people, 'person', 'people')}`,
    update: 'Update shared copy',
    close: 'Close',
    cancel: 'Cancel',
    sending: 'Sending…',
    send: 'Send',
    whoHasIt: 'Who has it',
    sent: 'Sent',
    missed: "Some emails didn't go out. Copy the link and send it yourself — it works the same.",
    copied: 'Link copied — it only works for this person',
    addPeople: 'Add people',
    sendTo: 'Send to',
    addAnother: 'Add another…',
    // The hint under the address field is joined from these sentences without a separator, so the
    // English ones carry their own spaces. The Chinese ones need none.
    byName: (company: string) => `Type a name to find people at ${company}, or any email address. `,
    sameEmail: 'They get the same notes email, nothing on a web page. ',
    parts: (parts: string) => `${parts}.`,
    ownLink:
      'Each person gets an email with their own link — no account needed. Read-only on their side; you can stop sharing any time.',
    othersToo: ' Anyone who has it already gets it as it is now, too.',
  },
  zh: {
    sendToAll: '把会议纪要发给所有人？',
    sendNotes: '发送会议纪要',
    sharing: { page: '这个页面已分享', meeting: '这场会议已分享' },
    share: { page: '分享这个页面', meeting: '分享这场会议' },
    done: '完成',
    sendAgain: (people: number) => `重新发给 ${people} 人`,
    update: '更新分享的副本',
    close: '关闭',
    cancel: '取消',
    sending: '正在发送…',
    send: '发送',
    whoHasIt: '已分享给',
    sent: '已发送',
    missed: '有些邮件没有发出。你可以复制链接自己发给对方，效果一样。',
    copied: '链接已复制——只有对方本人能用',
    addPeople: '添加收件人',
    sendTo: '发给',
    addAnother: '再添加一个…',
    byName: (company: string) => `输入名字查找 ${company} 的同事，或直接填写邮箱地址。`,
    sameEmail: '对方会收到同样的纪要邮件，不会放到网页上。',
    parts: (parts: string) => `${parts}。`,
    ownLink: '每个人会收到一封邮件，里面是专属链接，不需要账号。对方只能阅读，你随时可以停止分享。',
    othersToo: '已经收到的人也会看到最新内容。',
  },
}

interface ShareDialogProps extends Pick<ShareProps, 'knownPlan'> {
  /** The title of the page or the meeting. */
  title: string
  /** Called after each change of who has it. */
  onDone?: () => void
}

/** Shares the open page, or the recap of the open meeting, with other people, and shows who has it. */
export function ShareDialog({ title, knownPlan, onDone }: ShareDialogProps) {
  const { target, share, isKnown, isDialogOpen } = useWhoHasIt()
  // Waits for isKnown, because the form takes the existing share when it is created. Returning
  // null also unmounts OpenDialog, so the next opening starts with a new form.
  if (!target || !isKnown || !isDialogOpen) return null
  return (
    <OpenDialog
      title={title}
      target={target}
      existing={share}
      knownPlan={knownPlan}
      onClose={() => showShareDialog(false)}
      onDone={(record) => {
        // Runs before onDone, so the new record has been handed over by the time the caller
        // reacts.
        takeShare(target, record)
        onDone?.()
      }}
    />
  )
}

function OpenDialog({ title, ...props }: ShareProps & { title: string }) {
  const { target, onClose } = props
  // Created from the props of the first render and kept. Props that change later, such as
  // `existing`, don't reach the form; what is shown comes from the `record` in its store.
  const [form] = useState(() => createShareForm(props))
  useEffect(form.start, [])
  const { record, plan, busy, justSent } = useStore(form.store)
  const language = useLanguage()
  const texts = TEXTS[language]
  // Without a record this is null, and the paragraph above the form is left out.
  const leftOut = record && leftOutOf(record, language)

  // SendNotes brings its own send button and result, so this dialog gets no footer. What was sent
  // goes back to the store through showNotesSent.
  if (plan) {
    return (
      <Dialog
        open
        onClose={onClose}
        width="md"
        title={plan.invitees.length > 0 ? texts.sendToAll : texts.sendNotes}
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
  // `busy` is set for a whole send as well as for a request about one person, and both mark the
  // dialog as busy. With justSent set, the footer shrinks to "Done", since there is nothing left
  // to send from this view.
  return (
    <Dialog
      open
      onClose={onClose}
      busy={busy !== null}
      title={(record ? texts.sharing : texts.share)[target.kind]}
      description={title}
      width="md"
      footer={
        justSent ? (
          <Button variant="primary" onClick={onClose}>
            {texts.done}
          </Button>
        ) : (
          <FormButtons form={form} onClose={onClose} />
        )
      }
    >
      {leftOut && <p className="mb-4 text-sm text-muted">{leftOut}</p>}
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
  const texts = TEXTS[useLanguage()]
  // True when there is nobody new: a record exists, no address was added and the field is blank.
  // One added address, or "mia" still in the field, makes the button say "Send" instead. The trim
  // keeps stray spaces from counting as input. The button calls form.send either way; this changes
  // its label and emphasis.
  const isUpdate = record !== null && added.length === 0 && !text.trim()
  // For notes sent by email, an update means another email to everybody, so the label says how
  // many get it: "Send again to 3 people" for 3 recipients. A shared link has its copy updated.
  const update = record?.notesEmail ? texts.sendAgain(record.recipients.length) : texts.update
  return (
    <>
      {error && (
        <p role="alert" className="mr-auto min-w-0 self-center text-sm wrap-anywhere text-danger">
          {error}
        </p>
      )}
      <Button disabled={busy !== null} onClick={onClose}>
        {record ? texts.close : texts.cancel}
      </Button>
      <Button
        // Sending the email again to everybody is not highlighted, so that nobody presses it to close the dialog.
        variant={isUpdate && record?.notesEmail ? undefined : 'primary'}
        busy={busy === 'send'}
        disabled={busy !== null}
        onClick={() => void form.send()}
      >
        {busy === 'send' ? texts.sending : isUpdate ? update : texts.send}
      </Button>
    </>
  )
}

/**
 * The rows pass their person to the form's methods and get the store's `busy` back, which lets the
 * row concerned show that its request is running.
 */
function WhoHasIt({ form }: { form: ShareForm }) {
  const { record, busy } = useStore(form.store)
  const texts = TEXTS[useLanguage()]
  if (!record || record.recipients.length === 0) return null
  // Comparing with true turns a missing notesEmail into false. The copy button is left out for
  // emailed notes even if a person has a link.
  const isEmailOnly = record.notesEmail === true
  return (
    <section>
      <h3 className="mb-1 text-sm font-medium text-ink">{texts.whoHasIt}</h3>
      {/* biome-ignore lint/a11y/noRedundantRoles: without bullets it is no list for Safari */}
      <ul role="list" className="divide-y divide-line">
        {record.people.map((person) => (
          <PersonRow
            key={person.email}
            person={person}
            busy={busy}
            emailOnly={isEmailOnly}
            onCopy={person.link && !isEmailOnly ? () => copyLink(person) : undefined}
            onResend={() => void form.resend(person)}
            onRemove={() => void form.remove(person)}
          />
        ))}
      </ul>
    </section>
  )
}

/**
 * Reports on the people of the last send. The rows get neither onResend nor onRemove, so they have
 * no menu, and `busy` is null because no request starts from here. Copying a link stays possible.
 */
function JustSent({ people, isEmailOnly }: { people: SharePerson[]; isEmailOnly: boolean }) {
  const texts = TEXTS[useLanguage()]
  // One person without sentAt is enough, so the hint shows even when 2 of 3 emails went out. It
  // advises copying the link, which is why it is left out for notes sent as an email.
  const hasMissed = people.some(({ sentAt }) => !sentAt)
  return (
    <section>
      <h3 className="mb-1 text-sm font-medium text-ink">{texts.sent}</h3>
      {/* biome-ignore lint/a11y/noRedundantRoles: without bullets it is no list for Safari */}
      <ul role="list" className="divide-y divide-line">
        {people.map((person) => (
          <PersonRow
            key={person.email}
            person={person}
            busy={null}
            emailOnly={isEmailOnly}
            onCopy={person.link && !isEmailOnly ? () => copyLink(person) : undefined}
          />
        ))}
      </ul>
      {hasMissed && !isEmailOnly && <p className="mt-2 text-sm text-muted">{texts.missed}</p>}
    </section>
  )
}

/**
 * Runs in a click handler, where hooks can't be called, so it gets the language from languageNow.
 * Without a link it does nothing.
 */
function copyLink({ link }: SharePerson): void {
  if (link) void copyText(link, TEXTS[languageNow()].copied)
}

function AddPeople({ form, onEscape }: { form: ShareForm; onEscape: () => void }) {
  const { record, added, text, colleagues, org, busy } = useStore(form.store)
  const language = useLanguage()
  const texts = TEXTS[language]
  // With no record yet, the first test passes for everybody and `added` alone decides. Addresses
  // are compared exactly, upper and lower case included.
  const isNew = (email: string) => !record?.recipients.includes(email) && !added.includes(email)
  // Whoever has it or was just added is not offered again. The handlers for leaving and Escape
  // below also go by whether this list is empty.
  const suggestions = colleagues.filter(({ email }) => isNew(email))

  // Handles keys from the address field and returns true if the key completed an address.
  // Backspace returns false even when it has removed somebody.
  function press(key: string): boolean {
    const last = added.at(-1)
    // An empty field has nothing to delete, so Backspace takes away the address added last. With
    // text in the field, it leaves the added people alone.
    if (key === 'Backspace' && !text && last) form.removeAdded(last)
    // A space completes an address, but belongs to the text of a name.
    const completesAddress = key === ' ' && text.trim() !== '' && !isPartOfName(text)
    if (completesAddress) form.takeTyped()
    return completesAddress
  }

  return (
    <section>
      <h3 className="mb-1.5 text-sm font-medium text-ink">{record ? texts.addPeople : texts.sendTo}</h3>
      <div className="flex flex-wrap gap-1.5">
        {added.map((email) => (
          <Removable key={email} name={email} onRemove={() => form.removeAdded(email)} />
        ))}
        <AddressBox
          label={record ? texts.addPeople : texts.sendTo}
          placeholder={added.length > 0 ? texts.addAnother : 'name@company.com'}
          text={text}
          onType={form.type}
          suggestions={suggestions}
          onPick={form.pick}
          isName={isPartOfName(text)}
          onEnter={form.takeTyped}
          onLeave={() => {
            // Takes over a typed address when the user moves on without pressing Enter. With
            // suggestions on offer the text stays as it is, since it may be the start of a name
            // that hasn't been picked.
            if (suggestions.length === 0 && text.trim()) form.takeTyped()
          }}
          onEscape={() => {
            // Escape works in steps: with suggestions on offer it closes their list, and without
            // them it closes the dialog. While a request is running, the second step does nothing.
            if (suggestions.length > 0) form.closeList()
            else if (!busy) onEscape()
          }}
          onKey={press}
          className="min-w-52 flex-1"
        />
      </div>
      <p className="mt-1.5 text-sm text-muted">
        {org && texts.byName(org)}
        {record?.notesEmail
          ? texts.sameEmail + (record.sections ? texts.parts(whatGoes(record.sections, language)) : '')
          : texts.ownLink}
        {record && !record.notesEmail && texts.othersToo}
      </p>
    </section>
  )
}
