// The lines of the transcript in the live window. Finished lines are followed by the sentences that are being spoken right now.

import { Suspense, useEffect, useRef, useState } from 'react'
import type { TranscriptSegment } from '../../src/shared/contract/meetings.ts'
import { timeOfDay } from '../../src/shared/dates/day-labels.ts'
import { textIn } from '../../src/shared/interface-language.ts'
import { displaySpeaker, speakerBefore } from '../../src/shared/meetings/display-speaker.ts'
import { lateScreen } from '../app/late-screen.tsx'
import { segmentHeight, transcriptSegmentKey } from '../transcript/segment-key.ts'
import { segmentClockTime } from '../transcript/segment-times.ts'
import { useFollowEnd } from '../ui/behaviour/follow-end.ts'
import { classes } from '../ui/classes.ts'
import { useLanguage } from '../ui/language.ts'
import { LongList, type LongListHandle } from '../ui/long-list.tsx'
import { useLive } from './recording.ts'
import { useTranscriptView } from './transcript-view.ts'

/** The view follows new lines while it is at most this far from the end. */
const PINNED_PX = 24

const AnswerButton = lateScreen(async () => (await import('./questions/answer-button.tsx')).AnswerButton)

export function TranscriptLines({ segments }: { segments: TranscriptSegment[] }) {
  const language = useLanguage()
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const lines = useRef<LongListHandle>(null)
  const wanted = useTranscriptView((view) => view.wanted)
  const startedAt = useLive(({ live }) => live?.state.session?.startedAt)
  /** While the user reads earlier lines, screen readers must not announce the lines that scrolling brings onto the page. */
  const [isReadingBack, setReadingBack] = useState(false)
  const { leaveEnd } = useFollowEnd(scroller, content, { within: PINNED_PX })
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new wanted line scrolls the view
  useEffect(() => {
    if (!wanted) return
    // `reveal` draws the rows around the line at once, which React doesn't allow inside an effect.
    const frame = requestAnimationFrame(() => {
      leaveEnd()
      lines.current?.reveal(wanted.index, 'start')
    })
    return () => cancelAnimationFrame(frame)
  }, [wanted])
  return (
    <div
      ref={scroller}
      onScroll={({ currentTarget: { scrollHeight, scrollTop, clientHeight } }) =>
        setReadingBack(scrollHeight - scrollTop - clientHeight > PINNED_PX)
      }
      className="min-h-0 flex-1 scroll-pt-2 overflow-y-auto select-text"
    >
      <div
        ref={content}
        role="log"
        aria-label={textIn(language, { en: 'What was said', zh: '会上说的话' })}
        aria-live={isReadingBack ? 'off' : 'polite'}
        aria-relevant="additions"
        className="px-3.5 py-2"
      >
        <LongList
          ref={lines}
          items={segments}
          keyOf={transcriptSegmentKey}
          rowHeight={segmentHeight}
          scroller={scroller}
          startsAtEnd
        >
          {(segment, index) => (
            <p
              className={classes(
                '-mx-2 rounded-md px-2 py-1 wrap-anywhere text-ink transition-colors duration-500',
                wanted?.index === index && 'bg-accent/12',
              )}
            >
              <Moment time={segmentClockTime(startedAt, segment.time)} />
              <NewSpeaker segment={segment} before={segments[index - 1]} />
              {segment.text}
              <Suspense>
                <AnswerButton line={segment.text} />
              </Suspense>
            </p>
          )}
        </LongList>
        <InterimLines />
      </div>
    </div>
  )
}

/** The speaker's name, which is shown only when somebody else spoke before. */
function NewSpeaker({ segment, before }: { segment: TranscriptSegment; before?: TranscriptSegment }) {
  const language = useLanguage()
  const speaker = displaySpeaker(segment)
  if (before && displaySpeaker(before) === speaker) return null
  return <span className="font-semibold">{speakerBefore(speaker, language)}</span>
}

function Moment({ time }: { time: string }) {
  return time && <span className="mr-2 text-xs text-faint tabular-nums">{time}</span>
}

/** A sentence that is being spoken, with the time at which it began. */
function Interim({ text }: { text: string }) {
  const [moment] = useState(() => timeOfDay(new Date()))
  return (
    <p className="py-1 wrap-anywhere text-muted">
      <Moment time={moment} />
      {text}
      <span className="animate-breathe"> …</span>
    </p>
  )
}

/**
 * The sentences that are being spoken, one for each side of the call. They change with every word, so screen readers skip them
 * and read only finished lines.
 */
function InterimLines() {
  const interim = useLive((state) => state.interim)
  const sessionId = useLive(({ live }) => live?.state.session?.id)
  const lines = interim?.sessionId === sessionId ? (interim?.lines ?? []) : []
  return (
    <div aria-live="off">
      {lines
        .filter(({ text }) => text.trim())
        .map(({ channel, text }) => (
          <Interim key={channel} text={text} />
        ))}
    </div>
  )
}
