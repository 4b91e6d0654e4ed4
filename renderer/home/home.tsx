/*
 * Lays out the Home screen: a header with greeting and figures, the action cards, and below them
 * the parts that depend on loaded lists. The header's lines and the cards are drawn independently,
 * while Together holds the lower parts back until each has an answer. The parts start their own
 * loading when they mount and share the results through stores, which is how Together can see
 * their progress from outside.
 */
import type { ReactNode } from 'react'
import { longDate } from '../../src/shared/dates/day-labels.ts'
import { useCallName } from '../app/assistant-settings.ts'
import { hasService } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { ombrel } from '../ombrel.ts'
import { usePad } from '../todos/pad.ts'
import { StickyStrip } from '../todos/sticky-pad.tsx'
import { useNow } from '../ui/behaviour/use-now.ts'
import { useLanguage } from '../ui/language.ts'
import { useCommitments } from './commitments.ts'
import { Commitments } from './commitments-list.tsx'
import { DictationCard } from './dictation-card.tsx'
import { FirstSteps, useKnowsFirstSteps } from './first-steps.tsx'
import { captureLine, greeting, usageLine } from './header-lines.ts'
import { KeysToRemember } from './keys-to-remember.tsx'
import { keepAnswer, newestMeetings, useLastKnown } from './last-known.ts'
import { LoadingMeetings, RecentMeetings } from './recent-meetings.tsx'
import { SnapCard } from './snap-card.tsx'
import { StartCard } from './start-card.tsx'
import { useHomeEffect } from './use-home-effect.ts'

export function Home() {
  return (
    <div className="@container h-full overflow-y-auto">
      <div className="mx-auto flex max-w-250 flex-col gap-9 px-8 pt-9 pb-12 max-sm:px-4 @3xl:px-12 @3xl:pt-12">
        <Header />
        <ActionCards />
        <Together>
          <FirstSteps />
          <StickyStrip />
          <Commitments />
          <RecentMeetings />
        </Together>
      </div>
    </div>
  )
}

/** These parts appear all at once, as soon as the core has told what is in each: one that comes later would push the others down. */
function Together({ children }: { children: ReactNode }) {
  // An empty list is truthy and counts as an answer, and so does a failure. Otherwise a user
  // without meetings, or one failed request, would keep the parts hidden.
  const isAnswered = [usePad(), useCommitments(), newestMeetings.use()].every(
    ({ items, hasFailed }) => items || hasFailed,
  )
  // The hook stands first because && would skip it while isAnswered is false, and React needs the
  // same hooks in each render.
  const isKnown = useKnowsFirstSteps() && isAnswered
  // The children are mounted even while hidden, since their effects request the data this waits
  // for; leaving them out would mean waiting forever. Once shown, 'contents' takes the wrapper out
  // of the layout, so the column's gap applies between the parts.
  return (
    <>
      <div className={isKnown ? 'contents' : 'hidden'}>{children}</div>
      {!isKnown && <LoadingMeetings />}
    </>
  )
}

function Header() {
  const language = useLanguage()
  const email = useApp((app) => app.identity.email)
  const callName = useCallName()
  const now = useNow()

  return (
    <header>
      <h1 className="text-3xl font-semibold text-balance break-keep wrap-anywhere text-ink">
        {greeting(now.getHours(), callName, language)}
      </h1>
      <p className="mt-1 text-read wrap-anywhere text-muted">
        {longDate(now, language)}
        {email && ` · ${email}`}
      </p>
      {/* The two lines have their room before they are known. */}
      <div className="mt-3 min-h-[2lh] text-base text-faint">
        <CaptureStrip />
        <UsageStrip />
      </div>
    </header>
  )
}

function CaptureStrip() {
  const language = useLanguage()
  const stats = useLastKnown((known) => known.stats)
  // Loads once at the start and again after each summary update, as a meeting may have been added
  // or removed by then.
  useHomeEffect(() => {
    const load = () => keepAnswer('stats', ombrel.home.captureStats())
    load()
    // A recording in which nobody has spoken is deleted when its summary would be written.
    return ombrel.meetings.onSummaryUpdated(load)
  })
  // Nothing is drawn in two cases: there are no figures yet, or captureLine returns null because
  // all counts are zero.
  const line = stats && captureLine(stats, language)
  return line && <p>{line}</p>
}

function UsageStrip() {
  const language = useLanguage()
  const usage = useLastKnown((known) => known.usage)
  // If the request fails, keepAnswer leaves the earlier usage in place, and the line stays as it
  // was.
  useHomeEffect(() => keepAnswer('usage', ombrel.tools.usage()), useApp(hasService))
  return usage && <p>{usageLine(usage, language)}</p>
}

function ActionCards() {
  return (
    <div>
      <div className="grid gap-3 @xl:grid-cols-2 @4xl:grid-cols-[1fr_1.2fr_1fr]">
        <StartCard />
        <DictationCard />
        <SnapCard />
      </div>
      <KeysToRemember />
    </div>
  )
}
