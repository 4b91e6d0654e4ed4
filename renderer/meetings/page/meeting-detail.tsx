/*
 * Draws the page of one meeting from what the page store holds. `MeetingDetail` has the store open
 * the meeting and then shows nothing, a notice or `Meeting`. `Meeting` puts a header, a scrolled
 * article and the field for questions below one another, and shares its scroller with `keepPlace`,
 * `takeFocus` and the transcript. The chips above the summary move focus and scroll position
 * through `jumpTo`, which finds a section by the element id that `sectionId` gives.
 */
import { ChevronLeft } from 'lucide-react'
import { useEffect, useLayoutEffect, useMemo, useRef } from 'react'
import type { MeetingHead } from '../../../src/shared/contract/meetings.ts'
import { shortDateIn } from '../../../src/shared/dates/day-labels.ts'
import { shownTitle } from '../../../src/shared/meetings/shown-title.ts'
import { useApp } from '../../app/store.ts'
import { takeFocus } from '../../ui/behaviour/keep-focus.ts'
import { wantsLessMotion } from '../../ui/behaviour/less-motion.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { Lightbox } from '../../ui/overlays/lightbox.tsx'
import { ToastPill } from '../../ui/overlays/toast-pill.tsx'
import { meetingActionCandidates } from './actions/action-candidates.ts'
import { ActionItems } from './actions/action-items.tsx'
import { doneItems } from './actions/picks.ts'
import { ActionsBar } from './actions-bar.tsx'
import { keepPlace } from './keep-place.ts'
import { Notes } from './notes/notes.tsx'
import { openPage, takeSearchHint } from './open-page.ts'
import { closePage, usePage } from './page-state.ts'
import { AskCard } from './questions/ask-card.tsx'
import { type SectionName, sectionId } from './section.tsx'
import { ShareNotes } from './share-notes.tsx'
import { Summary } from './summary/summary.tsx'
import { Takeaways } from './summary/takeaways.tsx'
import { Title } from './title.tsx'
import { OnScreen } from './transcript/on-screen.tsx'
import { Transcript } from './transcript/transcript.tsx'

const TEXTS = {
  en: {
    meetings: 'Meetings',
    missing: 'Meeting not found.',
    loading: 'Loading…',
    sections: 'Sections',
    summary: 'Summary',
    notes: 'Notes',
    actions: 'Action items',
    transcript: 'Transcript',
  },
  zh: {
    meetings: '会议',
    missing: '找不到这场会议。',
    loading: '加载中…',
    sections: '各部分',
    summary: '纪要',
    notes: '笔记',
    actions: '行动项',
    transcript: '转写',
  },
}

/** The page of one meeting, with its summary, the user's notes, the action items and the transcript. */
export function MeetingDetail({ id }: { id: string }) {
  // Each value is selected by itself, so changes elsewhere in the two stores don't draw this
  // component again.
  const { missing, loading } = TEXTS[useLanguage()]
  const shownId = usePage((page) => page.id)
  const meeting = usePage((page) => page.meeting)
  const isMissing = usePage((page) => page.isMissing)
  const hint = useApp((app) => app.meetingSearchHint)

  // A layout effect runs before anything is painted, so nothing of the last meeting appears under the new title.
  useLayoutEffect(() => openPage(id), [id])
  // Returns `closePage` as the cleanup. With no dependencies it runs when the page goes away, and
  // not when `id` changes from one meeting to the next.
  useLayoutEffect(() => closePage, [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: `takeSearchHint` reads the hint from the store
  useEffect(takeSearchHint, [hint])

  // While the page changes to another meeting, the first pass still finds the old id in the store,
  // because `openPage` runs only after it. Without this check that pass would put the old meeting
  // under the new key.
  if (shownId !== id) return null
  // Comes before the check for loading, or a missing meeting would be shown as loading for as long
  // as `meeting` is empty.
  if (isMissing) return <NothingToShow>{missing}</NothingToShow>
  if (!meeting) return <NothingToShow>{loading}</NothingToShow>
  // The key creates `Meeting` anew for each id. Its effects with empty dependencies rely on that
  // to set up the new scroller and to give it the focus.
  return <Meeting key={id} meeting={meeting} />
}

/**
 * Used by the article and by the field for questions, so that their edges line up.
 */
const COLUMN = 'mx-auto w-full max-w-176 px-8 max-sm:px-4'
/** The scrolled text fades out below the header, and above the field for questions. */
const FADE_BELOW =
  'relative after:pointer-events-none after:absolute after:inset-x-0 after:top-full after:z-10 after:h-5 after:bg-linear-to-b after:from-surface'
const FADE_ABOVE =
  'relative before:pointer-events-none before:absolute before:inset-x-0 before:bottom-full before:h-8 before:bg-linear-to-t before:from-surface'

function Meeting({ meeting }: { meeting: MeetingHead }) {
  const scroller = useRef<HTMLDivElement>(null)
  const checkedItems = usePage((page) => page.checkedItems)
  const picks = usePage((page) => page.picks)
  const saveError = usePage((page) => page.saveError)
  // Depends on the meeting alone, so checking an item or a failed save, which also draw this
  // component again, doesn't work out the candidates anew.
  const candidates = useMemo(() => meetingActionCandidates(meeting), [meeting])
  const done = useMemo(() => doneItems({ checkedItems, picks }), [checkedItems, picks])
  // Refs are set before effects run, so `current` exists here. `keepPlace` watches the size of the
  // scroller's first child, so the article has to be there on the first pass and stay the first.
  // The function it returns becomes the cleanup.
  useEffect(() => keepPlace(scroller.current!), [])
  // The page gets the focus when it opens, so that the arrow keys scroll it.
  useLayoutEffect(() => takeFocus(scroller.current!), [])
  // `tabIndex={-1}` on the scroller lets code give it the focus without making it a stop for the
  // Tab key.
  return (
    <div className="flex h-full flex-col">
      <header className={`${FADE_BELOW} flex items-start justify-between gap-4 py-2 pr-4 pl-3`}>
        {/* A long title gives way to the buttons, which would otherwise need several rows. */}
        <div className="min-w-0 flex-1 basis-24 max-sm:basis-7">
          <Crumb meeting={meeting} />
        </div>
        <ActionsBar />
      </header>
      <div ref={scroller} tabIndex={-1} className="min-h-0 flex-1 overflow-y-auto outline-none">
        <article className={`${COLUMN} pt-6 pb-12`}>
          <Title key={meeting.id} meeting={meeting} />
          <ShareNotes meeting={meeting} />
          <SectionChips />
          <Summary />
          <Notes />
          {meeting.screenText && <OnScreen text={meeting.screenText} />}
          <ActionItems candidates={candidates} done={done} />
          <Takeaways />
          <Transcript meeting={meeting} scroller={scroller} />
        </article>
      </div>
      <div className={`page-bottom ${COLUMN} ${FADE_ABOVE} pb-3`}>
        <AskCard meeting={meeting} />
      </div>
      {saveError && (
        // The toasts of the window have room below it.
        <div className="pointer-events-none fixed inset-x-6 above-page-bottom-14 z-10 flex justify-center">
          <ToastPill text={saveError} isError />
        </div>
      )}
      <Lightbox />
    </div>
  )
}

function Crumb({ meeting }: { meeting: MeetingHead }) {
  const language = useLanguage()
  const place = `${shownTitle(meeting.title, language)} · ${shortDateIn(language, meeting.startedAt)}`
  const closeMeeting = useApp((app) => app.closeMeeting)
  // In narrow windows `sr-only` hides the text from sight, so only the arrow shows, but screen
  // readers still get it as the name of the button.
  return (
    <button
      type="button"
      onClick={closeMeeting}
      className="flex h-7.5 max-w-full items-center gap-1 rounded-md px-1.5 text-muted hover:bg-ink/6 hover:text-ink"
    >
      <ChevronLeft size={15} aria-hidden className="shrink-0" />
      <span className="truncate max-sm:sr-only">
        {TEXTS[language].meetings} <span className="text-faint">/ {place}</span>
      </span>
    </button>
  )
}

/**
 * The chips appear in this order. Each name is also the key of its label in `TEXTS`, and the
 * source of the element id to which `jumpTo` goes.
 */
const CHIPS: SectionName[] = ['summary', 'notes', 'actions', 'transcript']

/** The transcript has to open before the page can scroll to it. */
const TRANSCRIPT_WAIT_MS = 60

function SectionChips() {
  const texts = TEXTS[useLanguage()]
  return (
    <nav aria-label={texts.sections} className="mt-4 -ml-2 flex flex-wrap gap-0.5">
      {CHIPS.map((section) => (
        <Button key={section} variant="quiet" size="sm" onClick={() => jumpTo(section)}>
          {texts[section]}
        </Button>
      ))}
    </nav>
  )
}

/**
 * Gives the section the focus first and scrolls afterwards. `preventScroll` keeps the browser from
 * jumping there by itself, which would spoil the smooth scrolling.
 */
function jumpTo(section: SectionName) {
  // Looked up once, before the transcript opens, and used again after the wait, so opening the
  // transcript must not replace this element. If there is none, focus and scrolling are skipped.
  const target = document.getElementById(sectionId(section))
  // Tab continues from the section. The focus moves at once, since later it could be taken from a field that the user has opened.
  target?.focus({ preventScroll: true })
  const behavior = wantsLessMotion() ? 'auto' : 'smooth'
  const scroll = () => target?.scrollIntoView({ behavior, block: 'start' })
  // The other sections are scrolled to at once; only the transcript needs the state change and the
  // wait below.
  if (section !== 'transcript') return scroll()
  usePage.setState({ isTranscriptOpen: true })
  setTimeout(scroll, TRANSCRIPT_WAIT_MS)
}

/**
 * Has its own way back to the list, since the header with `Crumb` is drawn only once there is a
 * meeting.
 */
function NothingToShow({ children }: { children: string }) {
  const { meetings } = TEXTS[useLanguage()]
  const closeMeeting = useApp((app) => app.closeMeeting)
  return (
    <div className="px-3 py-2">
      <Button variant="quiet" icon={<ChevronLeft size={15} />} onClick={closeMeeting}>
        {meetings}
      </Button>
      <p className="mt-10 text-center text-read text-muted">{children}</p>
    </div>
  )
}
