/*
 * Drives the notes form through its public methods against a fake core, which answers requests and
 * pushes events as the tests tell it to. Time is faked as well, so pauses in typing and the
 * seconds before a send pass only when a test advances them. Each test loads the form's module
 * afresh, and most open a form that is already listening before they act on it. The last test
 * checks the wording and counting helpers, mostly without a form.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { NotesPlan, PendingNotes } from '../../../src/shared/contract/notes.ts'
import type { ShareRecord } from '../../../src/shared/contract/share.ts'
import { installFakeCore } from '../../testing/fake-core.ts'
import { pendingLine, sentLines, whatGoes } from './notes-words.ts'

/**
 * The four differ in what the tests rely on: Ann is in the own domain, Bo in a subdomain that
 * counts as outside, Mei has no name and so appears by address, and Dan has declined.
 */
const ANN = { name: 'Ann Lee', email: 'ann@northpine.example' }
const BO = { name: 'Bo Berg', email: 'bo@eu.northpine.example' }
const MEI = { name: '', email: 'mei@lanhai.example' }
const DAN = { name: 'Dan Ode', email: 'dan@northpine.example' }

const PLAN: NotesPlan = {
  meetingId: '2026-10-05/09-00-00_sync',
  title: 'Sync',
  invitees: [ANN, BO, MEI],
  others: [],
  skipped: [],
  declined: [{ ...DAN, declined: true }],
  ownDomain: 'northpine.example',
  hasSummary: true,
  lang: 'en',
  offer: true,
}

/**
 * Fills only the fields these tests need; the cast hides that the rest of a ShareRecord is absent.
 */
const record = (people: { email: string; sentAt?: string; sendError?: string }[]) =>
  ({ recipients: people.map(({ email }) => email), people }) as unknown as ShareRecord

/**
 * Every call gives the same id unless changed, so an event and an answer built separately stand
 * for one send. The time is read at each call, from the faked clock.
 */
const pending = (changes: Partial<PendingNotes> = {}): PendingNotes => ({
  pendingId: '1',
  meetingId: PLAN.meetingId,
  count: 3,
  sendsAt: Date.now() + 4000,
  ...changes,
})

let core: ReturnType<typeof installFakeCore>
/**
 * Only the type is taken here; the module itself is loaded before each test.
 */
let module: typeof import('./notes-form.ts')

// The modules are reset so that notes kept by one test do not show up in the next. The fake core
// is installed before the import, so the form's code loads with it in place.
beforeEach(async () => {
  vi.useFakeTimers()
  vi.resetModules()
  core = installFakeCore({ 'notes:pending': () => null })
  module = await import('./notes-form.ts')
})

/**
 * Starts listening at once and never stops, so several forms opened in one test all receive the
 * pushed events.
 */
function open(plan = PLAN) {
  const onSent = vi.fn()
  const form = module.createNotesForm(plan, onSent)
  form.start()
  const state = form.store.getState
  return { form, state, onSent, emails: () => state().recipients.map(({ email }) => email) }
}

test('typed addresses are added once each, and none of them while one is mistyped', () => {
  const { form, state, emails } = open({ ...PLAN, invitees: [ANN] })
  form.openField()
  // Commas, semicolons and spaces all separate addresses. Case is ignored, so the second Bo and
  // the Ann who is already in the list add nobody.
  form.type('Bo@x.example, bo@x.example;ANN@northpine.example cy@x.example')
  form.closeField()
  expect(emails()).toEqual([ANN.email, 'bo@x.example', 'cy@x.example'])
  expect(state()).toMatchObject({ text: '', isAdding: false, error: null })
  // An address in angle brackets is taken without the name before it, and the full-width comma
  // separates too.
  form.type('Di Orr <di@x.example> <ed@x.example>，flo@x.example，')
  form.closeField()
  expect(emails().slice(3)).toEqual(['di@x.example', 'ed@x.example', 'flo@x.example'])

  form.openField()
  // Each wrong text follows a good address, which must not be added either; the error quotes only
  // the wrong one.
  for (const wrong of ['@x.example', 'di@x', 'di@x.e']) {
    form.type(`gus@x.example ${wrong}`)
    form.closeField()
    expect(state()).toMatchObject({
      isAdding: true,
      error: `"${wrong}" doesn't look like an email address.`,
    })
  }
  // Still Ann and the five added above, so gus never got in.
  expect(emails()).toHaveLength(6)
  form.type('ed')
  expect(state().error).toBeNull()
})

test('suggests people of the meeting and then colleagues who match the text, but nobody who is in the list already', async () => {
  const { form, state } = open()
  const suggested = () => module.suggestionsFor(PLAN, state()).map(({ email }) => email)
  // The three invitees are recipients already, which leaves only Dan. Once the list is cleared all
  // four are suggested, with the one who declined last.
  expect(suggested()).toEqual([DAN.email])
  form.clear()
  expect(suggested()).toEqual([ANN.email, BO.email, MEI.email, DAN.email])

  const asked: string[] = []
  core.answers['share:people'] = ({ q }) => {
    asked.push(q)
    return { org: 'Northpine', items: [DAN, { name: 'Dana Ito', email: 'dana@northpine.example' }] }
  }
  // No time passes between these three, so the 150 ms rest starts over with each and only the last
  // text is asked for, in lower case.
  form.type('D')
  form.type('Da')
  form.type('Dan')
  await vi.advanceTimersByTimeAsync(150)
  expect(suggested()).toEqual([DAN.email, 'dana@northpine.example'])
  // Enter picks the first suggestion, so people who no longer match must be gone at once.
  form.type('Dana')
  // Colleagues from the earlier answer are filtered by the new text right away, with no wait for
  // another answer.
  expect(suggested()).toEqual(['dana@northpine.example'])
  form.type('Danke')
  expect(suggested()).toEqual([])
  form.type('Dan')
  expect(suggested()).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(1000)
  // Going on to longer texts and back to "Dan" has led to no second request.
  expect(asked).toEqual(['dan'])
})

test('a late answer about colleagues is ignored, and without a company they are not looked up again', async () => {
  const { form, state } = open()
  const late = Promise.withResolvers<{ org: string; items: never[] }>()
  core.answers['share:people'] = () => late.promise
  form.type('eve')
  // 1700 ms is past the rest of 150 ms plus the 1500 ms for which an answer is still accepted.
  await vi.advanceTimersByTimeAsync(1700)
  late.resolve({ org: 'Northpine', items: [] })
  // Advancing by zero lets the promise callbacks run without moving the clock.
  await vi.advanceTimersByTimeAsync(0)
  expect(state().org).toBeNull()

  core.answers['share:people'] = () => ({ org: null, items: [] })
  form.type('eva')
  await vi.advanceTimersByTimeAsync(150)
  // Empties the log, so that only requests made after the answer without a company are counted.
  core.asked.length = 0
  form.type('evan')
  await vi.advanceTimersByTimeAsync(1000)
  expect(core.asked).toEqual([])
})

test('sends the notes once, to exactly the people who are shown', async () => {
  const { form, state, onSent } = open()
  const send = vi.fn((_: object) => pending())
  core.answers['notes:send'] = send
  form.removeOutsiders()
  form.openField()
  form.type('cy@x.example')
  // Ann is the only one left after removing outsiders; the second is the address still in the
  // field, which send() takes over by itself.
  expect(module.countPeople(state())).toBe(2)
  form.writeNote('  Thanks  ')
  // The first call marks the form as asking before it waits, so the second returns at once. The
  // third, made after the answer, is stopped by the pending send.
  await Promise.all([form.send(), form.send()])
  await form.send()
  expect(send.mock.calls).toEqual([
    [
      {
        meetingId: PLAN.meetingId,
        recipients: [ANN.email, 'cy@x.example'],
        sections: expect.objectContaining({ summary: true, notes: false, transcript: false }),
        message: 'Thanks',
        lang: 'en',
        copyToSelf: true,
      },
    ],
  ])
  expect(state()).toMatchObject({ pending: { pendingId: '1' }, ownId: '1', isAsking: false })

  const sent = record([{ email: ANN.email, sentAt: 'now' }])
  // Events reach every form, so one about another meeting must change nothing here.
  core.push('notes:sent', { pendingId: '9', meetingId: 'another', record: sent })
  expect(onSent).not.toHaveBeenCalled()
  core.push('notes:sent', { pendingId: '1', meetingId: PLAN.meetingId, record: sent })
  expect(state()).toMatchObject({ pending: null, sent })
  expect(onSent).toHaveBeenCalledWith(sent)
})

test('sends nothing without recipients, to too many, or while an address is mistyped', async () => {
  const { form, state } = open()
  form.type('cy@')
  await form.send()
  expect(state().error).toContain('"cy@"')
  form.cancelField()
  form.clear()
  await form.send()
  expect(state().error).toBe('Pick at least one person.')
  // 21 addresses, p0 to p20, are one more than MAX_PEOPLE.
  form.type(Array.from({ length: 21 }, (_, at) => `p${at}@x.example`).join())
  await form.send()
  // Covers all three attempts above.
  expect(core.asked).not.toContain('notes:send')
})

test('after an undo the form shows the recipients again, even if the answer to the send comes last', async () => {
  const { form, state, emails } = open()
  const answer = Promise.withResolvers<PendingNotes>()
  core.answers['notes:send'] = () => answer.promise
  core.answers['notes:cancel'] = () => true
  const sending = form.send()
  // The event arrives before the answer to the request, and gives undo() the id it needs to
  // cancel.
  core.push('notes:queued', pending())
  await form.undo()
  core.push('notes:cancelled', pending())
  // This late answer carries the id that was just undone. The form remembers finished ids, so the
  // send does not appear again.
  answer.resolve(pending())
  await sending
  expect(state()).toMatchObject({ pending: null, isAsking: false, notice: null })
  expect(emails()).toHaveLength(3)
})

test('says when it is too late to undo, and why a send has failed', async () => {
  // Set before the form opens, because start() asks for a pending send immediately.
  core.answers['notes:pending'] = () => pending({ pendingId: '7' })
  core.answers['notes:cancel'] = () => false
  const { form, state } = open()
  await vi.advanceTimersByTimeAsync(0)
  // No own id, since this send was not started in this form.
  expect(state()).toMatchObject({ pending: { pendingId: '7' }, ownId: null })
  await form.undo()
  expect(state().notice).toBe('Already on its way — too late to undo.')
  // An outcome without a record is a failure: the pending send and the notice go, and the error
  // takes their place.
  core.push('notes:sent', { pendingId: '7', meetingId: PLAN.meetingId, error: 'Sign in to share.' })
  expect(state()).toMatchObject({ pending: null, notice: null, error: 'Sign in to share.' })

  core.answers['notes:send'] = () => {
    throw new Error('These notes are already on their way.')
  }
  await form.send()
  expect(state()).toMatchObject({ error: 'These notes are already on their way.', isAsking: false })
})

test('a form that is opened again shows what was typed and chosen, until the notes are sent', () => {
  const { form } = open()
  form.writeNote('Thanks all')
  form.removeOutsiders()
  const again = open()
  expect(again.state().note).toBe('Thanks all')
  expect(again.emails()).toEqual([ANN.email])

  // Removing everybody may be a mistake, so opening the form again brings them back.
  again.form.clear()
  // An empty list is not remembered, so the three invitees return.
  expect(open().emails()).toHaveLength(3)
  // A successful send forgets what was kept, so the next form starts with an empty note.
  core.push('notes:sent', { pendingId: '1', meetingId: PLAN.meetingId, record: record([]) })
  expect(open().state().note).toBe('')
})

test('the texts about a send say which parts are sent, when, to whom, and what failed', () => {
  const sections = open().state().sections
  expect(whatGoes(sections, 'en')).toBe('Summary, decisions, action items, follow-ups — all in the email')
  const none = { summary: false, decisions: false, actions: false, followUps: false }
  expect(whatGoes({ ...sections, ...none, notes: true }, 'en')).toBe('My notes — all in the email')
  expect(whatGoes({ ...sections, ...none }, 'en')).toBe('Nothing ticked — just your note')

  // With a fold at 5, six are all shown because only one would be hidden; seven show five and fold
  // two.
  expect([5, 6, 7].map((count) => module.countUnfolded(count, 5))).toEqual([5, 6, 5])

  // 3999 ms are left, which is rounded up to 4 s. Once no time is left, or the core is already
  // sending, undo is no longer offered.
  expect(pendingLine(pending(), Date.now() + 1, 'en')).toEqual({
    text: 'Sending to 3 people in 4 s',
    canUndo: true,
  })
  expect(pendingLine(pending({ count: 1 }), Date.now() + 4000, 'en')).toEqual({
    text: 'Sending to 1 person…',
    canUndo: false,
  })
  expect(pendingLine(pending({ sending: true }), Date.now(), 'en').canUndo).toBe(false)

  const sent = [ANN, BO, MEI, DAN].map(({ email }) => ({ email, sentAt: 'now' }))
  const known = PLAN.invitees
  expect(sentLines(record(sent.slice(0, 3)), known, 'en')).toEqual({
    sent: 'Sent to Ann, Bo and mei@lanhai.example',
    failed: null,
  })
  // Three people are all named, but of four only the first two are, and the rest are counted.
  expect(sentLines(record(sent), known, 'en').sent).toBe('Sent to Ann, Bo and 2 more')
  expect(sentLines(record(sent), known, 'zh').sent).toBe('已发给 Ann、Bo，另有 2 人')
  // Bo has neither a time nor an error and still counts as failed; the reason in brackets comes
  // from Ann's entry.
  const failed = [{ email: ANN.email, sendError: 'mailbox full' }, { email: BO.email }]
  expect(sentLines(record(failed), known, 'en').failed).toBe(
    "The emails to Ann and Bo didn't go (mailbox full) — open the meeting's Share to send again.",
  )
  // Two people are now called Bo, so both appear by address, even though one is in the sent line
  // and the other in the failed line.
  const alike = [...known, { name: 'Bo Lind', email: DAN.email }]
  expect(sentLines(record([sent[3]!, failed[1]!, sent[0]!]), alike, 'en')).toEqual({
    sent: `Sent to ${DAN.email} and Ann`,
    failed: `The email to ${BO.email} didn't go — open the meeting's Share to send again.`,
  })
  expect(sentLines(record(failed.slice(1)), known, 'en').sent).toBeNull()
  expect(sentLines(record(failed.slice(1)), known, 'en').failed).toBe(
    "The email to Bo didn't go — open the meeting's Share to send again.",
  )
})
