/*
 * Drives the share form without any interface: it calls the form's methods and checks its store,
 * its callbacks and the requests and toasts that the fake core has collected. A test puts its
 * answers into `core.answers` before the call that needs them, and may swap them between two
 * calls. Modules are loaded afresh before each test, while forms opened within one test share the
 * drafts of unsent input. The last table checks the words of a person's row on their own, without
 * a form.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { NotesPlan } from '../../src/shared/contract/notes.ts'
import type { ShareRecord } from '../../src/shared/contract/share.ts'
import { installFakeCore } from '../testing/fake-core.ts'
import { personState } from './share-words.ts'

/**
 * A type-only import is erased, so naming the props here does not load the module before the fake
 * core is installed.
 */
type Props = Parameters<typeof import('./share-form.ts').createShareForm>[0]

const MEETING = { kind: 'meeting', id: 'a' } as const
const PAGE = { kind: 'page', wiki: 'work', relPath: 'wiki/plan.md' } as const

/**
 * By default everybody has been emailed and nobody has opened it. `changes` is spread last, so it
 * can replace anything, even the people derived from `emails`.
 */
function record(emails: string[], changes: Partial<ShareRecord> = {}): ShareRecord {
  const people = emails.map((email) => ({
    email,
    sentAt: '2026-10-05T09:00:00Z',
    sendError: null,
    openedAt: null,
    openCount: 0,
    installed: false,
  }))
  return {
    id: 's1',
    sourceKey: 'meeting:a',
    kind: 'meeting',
    title: 'Sync',
    recipients: emails,
    people,
    message: '',
    requireVerify: false,
    expiresAt: null,
    updatedAt: '2026-10-05T09:00:00Z',
    ...changes,
  }
}

/**
 * The form tells by an empty `sentAt` whom an email did not reach, so clearing it matters more
 * here than the error text.
 */
const withFailedEmails = (share: ShareRecord) => ({
  ...share,
  people: share.people.map((person) => ({ ...person, sentAt: null, sendError: 'refused' })),
})

let core: ReturnType<typeof installFakeCore>
let module: typeof import('./share-form.ts')

// The order matters: the reset drops what the modules remember from the preceding test, and the
// fake core has to be in place before the import runs their code.
beforeEach(async () => {
  vi.resetModules()
  core = installFakeCore({ 'share:senderName': () => 'Maya' })
  module = await import('./share-form.ts')
})

/**
 * Opens a form for a page unless told otherwise, so no notes plan is requested. Waiting for the
 * name matters: while it is null, a send leaves `senderName` out of the options.
 */
async function open(changes: Partial<Props> = {}) {
  const onClose = vi.fn()
  const onDone = vi.fn()
  const form = module.createShareForm({ target: PAGE, existing: null, onClose, onDone, ...changes })
  const close = form.start()
  await vi.waitFor(() => expect(form.store.getState().senderName).not.toBeNull())
  return { form, state: form.store.getState, set: form.store.setState, onClose, onDone, close }
}

test('the first send passes on all options, a later one only those that the user has changed', async () => {
  const sent: unknown[] = []
  core.answers['share:send'] = ({ target, recipients, options }) => {
    sent.push([target, recipients, options])
    // The set keeps Bo from being listed twice when he is also among the recipients, as in the
    // first send.
    return record([...new Set(['bo@x.example', ...recipients])])
  }
  const first = await open({ target: MEETING })
  first.set({ includeNotes: true })
  // Nothing adds this address explicitly: `send` takes over what is still in the text field. The
  // capital letter is gone by the time it reaches the request.
  first.form.type('Bo@x.example')
  await first.form.send()

  // The expiry lies far ahead because a form treats an expired record as not shared, which would
  // make the next sends first ones.
  const existing = record(['bo@x.example'], {
    expiresAt: '2099-11-05T09:00:00Z',
    message: 'Hello',
    includeTranscript: true,
  })
  const later = await open({ target: MEETING, existing })
  // Bo is on the record already, so he is dropped from the typed addresses and the request goes to
  // Cy alone.
  later.form.type('bo@x.example cy@x.example')
  await later.form.send()
  const last = await open({ target: MEETING, existing })
  last.set({ expiry: 'never', requireVerify: true })
  // An empty note differs from an untouched one: '' is passed on and clears "Hello", whereas
  // undefined would leave the option out.
  last.form.writeMessage('')
  await last.form.send()

  expect(sent).toEqual([
    [
      { ...MEETING, includeNotes: true, includeTranscript: false },
      ['bo@x.example'],
      { senderName: 'Maya', message: '', requireVerify: false, expiresDays: null },
    ],
    // Adding a person changes nothing for the others.
    [{ ...MEETING, includeNotes: false, includeTranscript: true }, ['cy@x.example'], { senderName: 'Maya' }],
    [
      { ...MEETING, includeNotes: false, includeTranscript: true },
      [],
      { senderName: 'Maya', message: '', requireVerify: true, expiresDays: null },
    ],
  ])
  expect(core.said).toEqual([
    'Invitation sent to bo@x.example',
    'Invitation sent to cy@x.example',
    'Shared copy updated',
  ])
  expect(later.state().justSent?.map(({ email }) => email)).toEqual(['cy@x.example'])
  // A send that reaches somebody keeps the form open to list them; one without recipients is a
  // mere update and closes it.
  expect(later.onClose).not.toHaveBeenCalled()
  expect(last.onClose).toHaveBeenCalledOnce()
})

test('notes that were sent by email keep their parts, and are sent as another email when something was corrected', async () => {
  const share = vi.fn((_: { target: unknown; recipients: string[] }) =>
    record(['bo@x.example', 'cy@x.example'], { notesEmail: true }),
  )
  core.answers['share:send'] = share
  const { form } = await open({ target: MEETING, existing: record(['bo@x.example'], { notesEmail: true }) })
  form.type('cy@x.example')
  await form.send()
  // The target goes out bare, without `includeNotes` and `includeTranscript`, since those parts
  // are fixed by the first email.
  expect(share.mock.calls[0]![0].target).toEqual(MEETING)
  // Nobody is added this time, so the recipients come from the record that the first send
  // returned: both Bo and Cy.
  await form.send()
  expect(share.mock.calls.map(([{ recipients }]) => recipients)).toEqual([
    ['cy@x.example'],
    ['bo@x.example', 'cy@x.example'],
  ])
  // The form reads just the address of this person, so the cast is enough. For notes, a resend
  // goes through `share:send`, which is why the same mock sees it.
  await form.resend({ email: 'cy@x.example' } as ShareRecord['people'][number])
  expect(share.mock.lastCall![0].recipients).toEqual(['cy@x.example'])
  expect(core.said.slice(0, 2)).toEqual(['Notes sent to cy@x.example', 'Notes sent to 2 people'])
})

test('the form shows what is missing and why the core refused, and is still filled in when it opens again', async () => {
  const { form, state } = await open()
  await form.send()
  expect(state().error).toBe('Add at least one email address.')
  // "bo" is no address, so the send stops before any request and the text stays in the field to be
  // corrected.
  form.type('bo')
  await form.send()
  expect(state()).toMatchObject({ text: 'bo', error: '"bo" doesn\'t look like an email address.' })
  // The error arrives wrapped in the words of the remote call; the form is expected to show just
  // the sentence at its end.
  core.answers['share:send'] = () => {
    throw new Error("Error invoking remote method 'share:send': Error: Sharing isn't switched on yet.")
  }
  form.type('bo@x.example')
  form.writeName('Maya L.')
  form.writeMessage('Have a look')
  await form.send()
  expect(state()).toMatchObject({ error: "Sharing isn't switched on yet.", busy: null, record: null })
  // The second form gets its input from the draft kept under the same source key. The typed name
  // wins over "Maya", which loads later and fills in only a name that is still null.
  const again = await open()
  const typed = { added: ['bo@x.example'], senderName: 'Maya L.', message: 'Have a look' }
  expect(again.state()).toMatchObject(typed)
  // The draft still holds Bo, but this record says he has it, so he is filtered out and would not
  // be emailed twice.
  const hasIt = await open({ existing: record(['bo@x.example']) })
  expect(hasIt.state().added).toEqual([])
})

test('when the form is closed while it sends, a toast tells if something went wrong', async () => {
  // Holding back the answer lets the form be closed while the request is still running.
  const answer = Promise.withResolvers<ShareRecord>()
  core.answers['share:send'] = () => answer.promise
  const { form, onDone, onClose, close } = await open()
  form.type('bo@x.example')
  const sending = form.send()
  close()
  answer.resolve(withFailedEmails(record(['bo@x.example'])))
  await sending
  expect(onDone).toHaveBeenCalledOnce()
  core.answers['share:send'] = () => Promise.reject(new Error('Sign in to share.'))
  // Bo is on the record by now, so sending with nobody added is allowed. It fails, and as the form
  // is closed the error becomes a toast.
  await form.send()
  expect(core.said).toEqual(["Some emails didn't go out — open Share to see whose", 'Sign in to share.'])
  expect(onClose).not.toHaveBeenCalled()
})

test('after a lost answer, the form lists who may have it all the same, and a full copy tells what it lacks', async () => {
  core.answers['share:send'] = () => Promise.reject(new Error('The emails may have arrived.'))
  // After a failed send the form asks for the status. Bo is on that record, so he moves from the
  // added people to those who have it.
  core.answers['share:status'] = () => record(['bo@x.example'])
  const { form, state, onDone } = await open()
  form.type('bo@x.example')
  await form.send()
  expect(state()).toMatchObject({ error: 'The emails may have arrived.', added: [], busy: null })
  expect(onDone).toHaveBeenLastCalledWith(record(['bo@x.example']))

  // With nobody left to add, this send is an update, and its toast names the missing picture. The
  // earlier error was shown in the form, so this is the sole toast.
  core.answers['share:send'] = () => record(['bo@x.example'], { picturesLeftOut: 1 })
  await form.send()
  expect(core.said).toEqual([expect.stringContaining('lacks 1 picture')])
})

test('people get the email again or are removed, one request at a time; removing the last person stops the sharing', async () => {
  const { form, state, onClose, onDone } = await open({ existing: record(['bo@x.example', 'cy@x.example']) })
  const [bo, cy] = state().record!.people
  core.answers['share:resend'] = () => withFailedEmails(record(['bo@x.example', 'cy@x.example']))
  core.answers['share:removeRecipient'] = () => record(['cy@x.example'])
  // `resend` marks the form as busy before its first await, so `remove` finds it busy and returns
  // without a request. That is why no toast says that Cy was removed.
  await Promise.all([form.resend(bo!), form.remove(cy!)])
  await form.remove(bo!)
  expect(state().record?.recipients).toEqual(['cy@x.example'])
  // A message this long is not shown to the user; the general sentence takes its place, and the
  // record stays as it was.
  core.answers['share:removeRecipient'] = () => Promise.reject(new Error('x'.repeat(200)))
  await form.remove(cy!)
  expect(state().record?.recipients).toEqual(['cy@x.example'])
  // Null means that nobody is left: the caller is told so through `onDone`, and the form closes.
  core.answers['share:removeRecipient'] = () => null
  await form.remove(cy!)
  expect(onDone).toHaveBeenLastCalledWith(null)
  expect(onClose).toHaveBeenCalledOnce()
  expect(core.said).toEqual([
    "Couldn't email bo@x.example — copy the link instead",
    'Removed bo@x.example',
    "Couldn't do that right now.",
    'Stopped sharing',
  ])
})

test('offers to send the notes only if the meeting has a summary and people, and the user has not begun to fill in the form', async () => {
  const plan = {
    hasSummary: true,
    invitees: [{ name: 'Bo', email: 'bo@x.example' }],
    others: [] as unknown,
  } as NotesPlan
  const answer = (changes: Partial<NotesPlan>) => {
    core.answers['notes:plan'] = () => ({ ...plan, ...changes })
  }
  answer({})
  const offered = await open({ target: MEETING })
  // The plan is loaded separately from the name, so `open` may return before it is there.
  await vi.waitFor(() => expect(offered.state().plan).toEqual(plan))
  offered.form.showAllOptions()
  expect(offered.state().plan).toBeNull()
  const sent = record(['bo@x.example'], { notesEmail: true })
  offered.form.showNotesSent(sent)
  expect(offered.state().record).toBe(sent)

  // Either change is enough to withhold the offer: no summary, or no invitees while `others` is
  // empty too.
  for (const changes of [{ hasSummary: false }, { invitees: [] }]) {
    answer(changes)
    expect((await open({ target: MEETING })).state().plan).toBeNull()
  }
  const late = Promise.withResolvers<NotesPlan>()
  core.answers['notes:plan'] = () => late.promise
  const busy = await open({ target: MEETING })
  // One typed letter counts as having begun, so the plan that arrives afterwards must not replace
  // the form.
  busy.form.type('c')
  late.resolve(plan)
  await late.promise
  expect(busy.state().plan).toBeNull()

  // Clears the requests of the forms above, so that the check covers just the form for a meeting
  // that is shared already.
  core.asked.length = 0
  await open({ target: MEETING, existing: sent })
  expect(core.asked).not.toContain('notes:plan')
})

// The cases fix which fact wins: opened, then installed, then sent, then failed. A `sentAt`
// therefore hides an old error. With notes by email there is no link to copy, so the row gives the
// reason instead.
test.each([
  [{ openedAt: '2026-10-05T09:00:00Z', installed: true, sentAt: 'now' }, false, 'Opened Oct 5'],
  [{ installed: true, sentAt: 'now' }, false, 'Has Ombrel'],
  [{ sentAt: 'now', sendError: 'old' }, false, 'Email sent'],
  [{ sendError: 'mailbox full' }, true, 'Email not sent — mailbox full'],
  [{ sendError: 'mailbox full' }, false, 'Email not sent — copy the link and send it yourself'],
  [{}, false, 'Not emailed yet'],
  [{ isUnsure: true as const }, false, 'May have it — the connection broke'],
])(
  'the row of a person shows what has happened: %j (notes by email: %s) → “%s”',
  (person, isEmailOnly, text) => {
    const known = { email: 'bo@x.example', sentAt: null, sendError: null, openedAt: null, openCount: 0 }
    expect(personState({ ...known, installed: false, ...person }, 'en', isEmailOnly).text).toBe(text)
  },
)
