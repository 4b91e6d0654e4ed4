import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDesk, type Desk } from '../../../platform/desk/desk.ts'
import { useDesktop } from '../../../platform/desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, useLocalPrograms } from '../../../testing/local-programs.ts'
import { storeMeeting, writeData } from '../../../testing/stored-meeting.ts'
import { changeSettings } from '../../foundation/settings.ts'
import { endNotesOffer } from '../../meetings/notes-offer.ts'
import { addSpeakerAlias } from '../../meetings/speakers/speaker-names.ts'
import { closeBanner, getBannerPayload, isBannerVisible, showBanner } from '../../windows/banner-window.ts'
import { hideLiveWindow, showLiveWindow } from '../../windows/live-window.ts'
import { offerNotes } from './notes-banner.ts'
import { notesPlan } from './notes-plan.ts'

useFreshHome()
useLocalPrograms()

let desk: Desk
beforeEach(() => {
  desk = createDesk()
  useDesktop(desk)
  answer('GET /v1/me', { body: { signed_in: true, email: 'me@northpine.example' } })
})
afterEach(() => {
  closeBanner()
  vi.useRealTimers()
})

const ID = '2026-12-01/10-00-00_pricing'
const DAY_MS = 24 * 60 * 60_000
const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString()
const me = { name: '', self: true }
const ann = { name: 'Ann', email: 'ann@a.example' }
const lotus = { name: 'Lotus', resource: true }

function storeFinishedMeeting({
  session = {},
  invitees = [me, ann] as object[],
  isTitled = true,
  summary = {},
} = {}): void {
  storeMeeting(
    ID,
    { title: 'Pricing', started_at: daysAgo(13), ...session },
    {
      'invite.json': { title: 'Price talk', isTitled, invitees },
      'finalize.json': { summary: 'Up.', ...summary },
    },
  )
}

test('the notes of a finished meeting are offered for its invitees', async () => {
  storeFinishedMeeting({ invitees: [me, ann, lotus] })
  expect(await notesPlan(ID)).toEqual({
    meetingId: ID,
    title: 'Pricing',
    invitees: [ann],
    others: [],
    skipped: ['you', 'Lotus (a room)'],
    declined: [],
    ownDomain: 'northpine.example',
    hasSummary: true,
    lang: 'en',
    offer: true,
  })
})

const share = { id: 's', recipients: ['ann@a.example', 'b@b.example'], updatedAt: '2026-12-02' }

test.each<[string, () => void, object?]>([
  ['that was more than two weeks ago', () => storeFinishedMeeting({ session: { started_at: daysAgo(15) } })],
  [
    'whose summary is still a draft',
    () => storeFinishedMeeting({ summary: { draft: true } }),
    { hasSummary: false },
  ],
  ['without other people', () => storeFinishedMeeting({ invitees: [me, lotus] }), { invitees: [] }],
  [
    'for which the user has dismissed the offer',
    () => {
      storeFinishedMeeting()
      endNotesOffer(ID)
    },
  ],
  [
    'when the user has switched these offers off',
    () => {
      storeFinishedMeeting()
      changeSettings({ notesOffer: false })
    },
    { invitees: [ann] },
  ],
  [
    'that is already shared',
    () => {
      storeFinishedMeeting()
      writeData('data/shares.json', { [`meeting:${ID}`]: share })
    },
    { shared: { count: 2, at: '2026-12-02', recipients: share.recipients } },
  ],
])('the notes are not offered for a meeting %s', async (_, prepare, plan = {}) => {
  prepare()
  expect(await notesPlan(ID)).toMatchObject({ offer: false, ...plan })
  await offerNotes(ID)
  expect(isBannerVisible()).toBe(false)
})

const banner = () => {
  desk.seat.openPage(desk.windows.all().find(({ options }) => options.route === 'banner')!)
  return getBannerPayload()
}

test('the banner is shown once for a meeting, and not while the live window is open', async () => {
  storeFinishedMeeting()
  showLiveWindow()
  await offerNotes(ID)
  expect(isBannerVisible()).toBe(false)
  hideLiveWindow()
  await offerNotes(ID)
  expect(banner()).toEqual({ kind: 'notes', meetingId: ID, title: 'Pricing', count: 1 })
  closeBanner()
  await offerNotes(ID)
  expect(isBannerVisible()).toBe(false)
})

test('who was there is chosen also after the user has corrected their name', async () => {
  storeFinishedMeeting({ isTitled: false, session: { participants: ['Anna Lee'] } })
  expect((await notesPlan(ID)).invitees).toEqual([])
  addSpeakerAlias('Ann', 'Anna Lee')
  expect((await notesPlan(ID)).invitees).toEqual([ann])
})

test('people whose event was only at the same time are offered, but not chosen beforehand', async () => {
  storeFinishedMeeting({ isTitled: false })
  expect(await notesPlan(ID)).toMatchObject({ offer: true, invitees: [], others: [ann] })
  await offerNotes(ID)
  expect(banner()).toMatchObject({ kind: 'notes', count: 1 })
})

test.each([
  [5, 'notes'],
  [6, 'reminder'],
])(
  'if another banner is closed in minute %i, the last one on the screen is for %s',
  async (minutes, expected) => {
    storeFinishedMeeting()
    showBanner({ kind: 'reminder', title: 'Call Bo', text: 'Call Bo', at: 0 })
    banner()
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    const looks = vi.spyOn(globalThis, 'setTimeout')
    void offerNotes(ID)
    for (let minute = 1; minute <= 5; minute++) {
      await vi.waitFor(() => expect(looks.mock.calls.filter(([, ms]) => ms === 60_000)).toHaveLength(minute))
      if (minute === minutes) closeBanner()
      vi.advanceTimersByTime(60_000)
    }
    if (expected === 'notes') await vi.waitFor(() => expect(getBannerPayload().kind).toBe('notes'))
    else expect([getBannerPayload().kind, vi.getTimerCount()]).toEqual(['reminder', 0])
  },
)
