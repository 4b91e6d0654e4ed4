import { Check } from 'lucide-react'
import { useState } from 'react'
import { useApp } from '../app/store.ts'
import { useToday } from '../ui/behaviour/use-now.ts'
import { Button } from '../ui/button.tsx'
import { Section } from '../ui/titled-section.tsx'
import { ageLabel, isFresh } from './commitment-age.ts'
import { type Commitment, followCommitments, markDone, useCommitments } from './commitments.ts'
import { useRecordingEffect } from './use-recording-effect.ts'

const COLLAPSED_COMMITMENTS = 5

/** Lists what the user has promised in meetings and has not done yet. */
export function Commitments() {
  const { items } = useCommitments()
  const [isExpanded, setExpanded] = useState(false)
  useToday()

  useRecordingEffect(followCommitments)

  if (!items?.length) return null
  const fresh = items.filter(isFresh)
  const older = items.length - fresh.length
  const hidden = fresh.length - COLLAPSED_COMMITMENTS
  return (
    <Section label="Commitments">
      <ul>
        {fresh.slice(0, isExpanded ? undefined : COLLAPSED_COMMITMENTS).map((item) => (
          <CommitmentRow key={item.id} item={item} />
        ))}
      </ul>
      {older > 0 && (
        <p className="mt-1.5 text-sm text-faint">
          {older === 1
            ? '1 older commitment lives on its meeting page.'
            : `${older} older commitments live on their meeting pages.`}
        </p>
      )}
      {hidden > 0 && (
        <Button variant="quiet" size="sm" className="mt-1 -ml-2" onClick={() => setExpanded(!isExpanded)}>
          {isExpanded ? 'Show less' : `Show ${hidden} more`}
        </Button>
      )}
    </Section>
  )
}

function CommitmentRow({ item }: { item: Commitment }) {
  const openMeeting = useApp((app) => app.openMeeting)
  return (
    <li className="flex items-start gap-3 border-t border-line py-2.5 first:border-t-0">
      <button
        type="button"
        title="Mark done"
        aria-label={`Mark done: ${item.text}`}
        onClick={() => markDone(item)}
        className="group mt-px grid size-4.5 shrink-0 place-items-center rounded-full border border-ink/30 transition-colors hover:border-success hover:bg-success/14 hover:text-success"
      >
        <Check size={11} aria-hidden className="opacity-0 group-hover:opacity-100" />
      </button>
      <button
        type="button"
        title="Open the meeting"
        onClick={() => openMeeting(item.meetingId)}
        className="group min-w-0 flex-1 text-left"
      >
        <span className="line-clamp-2 wrap-anywhere text-ink">{item.text}</span>
        <span className="mt-0.5 flex text-sm text-faint group-hover:text-muted">
          <span className="truncate">{item.meetingTitle}</span>
          {item.startedAt && <span className="shrink-0 whitespace-pre"> · {ageLabel(item.startedAt)}</span>}
        </span>
      </button>
    </li>
  )
}
