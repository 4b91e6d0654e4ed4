/*
 * Shows the open commitments on Home, with a button to tick each off and one to open its meeting.
 * The items come from the store in commitments.ts, which useHomeEffect keeps following; markDone
 * changes that store, so the rows hold no copy of their own. Items older than a week are only
 * counted, and of the fresh ones a few are shown until the user expands the list.
 */
import { Check } from 'lucide-react'
import { useState } from 'react'
import { shownTitle } from '../../src/shared/meetings/shown-title.ts'
import { useApp } from '../app/store.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { TitledSection } from '../ui/titled-section.tsx'
import {
  ageLabel,
  type Commitment,
  followCommitments,
  isFresh,
  markDone,
  useCommitments,
} from './commitments.ts'
import { useHomeEffect } from './use-home-effect.ts'

const COLLAPSED_COMMITMENTS = 5

const TEXTS = {
  en: {
    title: 'Commitments',
    // English needs its own sentence for one, as noun, verb and pronoun all change. Chinese does
    // not.
    older: (count: number) =>
      count === 1
        ? '1 older commitment lives on its meeting page.'
        : `${count} older commitments live on their meeting pages.`,
    less: 'Show less',
    more: (count: number) => `Show ${count} more`,
    done: 'Mark done',
    // The label contains the commitment, because the buttons of all rows would otherwise sound the
    // same in a screen reader.
    markDone: (text: string) => `Mark done: ${text}`,
    open: 'Open the meeting',
  },
  zh: {
    title: '承诺',
    older: (count: number) => `还有 ${count} 条更早的承诺，在各自的会议页面里。`,
    less: '收起',
    more: (count: number) => `再显示 ${count} 条`,
    done: '标记完成',
    markDone: (text: string) => `标记完成：${text}`,
    open: '打开会议',
  },
}

/** Lists what the user has promised in meetings and has not done yet. */
export function Commitments() {
  const texts = TEXTS[useLanguage()]
  const { items } = useCommitments()
  const [isExpanded, setExpanded] = useState(false)
  useHomeEffect(followCommitments)

  // Covers both a list that has not arrived and an empty one. It has to stay below the hooks,
  // since React needs the same hooks in each render.
  if (!items?.length) return null
  const fresh = items.filter(isFresh)
  // Counted before the list is cut, so it covers only what is too old. If nothing is fresh, the
  // section still appears with this note alone.
  const older = items.length - fresh.length
  // With 9 items of which 2 are old, 7 are fresh, 5 are shown and the button offers 2 more. With
  // five or fewer fresh ones this is zero or negative, and there is no button.
  const hidden = fresh.length - COLLAPSED_COMMITMENTS
  return (
    <TitledSection label={texts.title}>
      <ul>
        {fresh.slice(0, isExpanded ? undefined : COLLAPSED_COMMITMENTS).map((item) => (
          <CommitmentRow key={item.id} item={item} />
        ))}
      </ul>
      {older > 0 && <p className="mt-1.5 text-sm text-faint">{texts.older(older)}</p>}
      {hidden > 0 && (
        <Button variant="quiet" size="sm" className="mt-1 -ml-2" onClick={() => setExpanded(!isExpanded)}>
          {isExpanded ? texts.less : texts.more(hidden)}
        </Button>
      )}
    </TitledSection>
  )
}

/**
 * Holds two buttons side by side, since a button must not contain another: the circle marks the
 * commitment as done, the text opens its meeting. The age is left out if the item has no start.
 */
function CommitmentRow({ item }: { item: Commitment }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const openMeeting = useApp((app) => app.openMeeting)
  return (
    <li className="flex items-start gap-3 border-t border-line py-2.5 first:border-t-0">
      <button
        type="button"
        title={texts.done}
        aria-label={texts.markDone(item.text)}
        onClick={() => markDone(item)}
        className="group mt-px grid size-4.5 shrink-0 place-items-center rounded-full border border-ink/30 transition-colors hover:border-success hover:bg-success/14 hover:text-success"
      >
        <Check size={11} aria-hidden className="opacity-0 group-hover:opacity-100" />
      </button>
      <button
        type="button"
        title={texts.open}
        onClick={() => openMeeting(item.meetingId)}
        className="group min-w-0 flex-1 text-left"
      >
        <span className="line-clamp-2 wrap-anywhere text-ink">{item.text}</span>
        <span className="mt-0.5 flex text-sm text-faint group-hover:text-muted">
          <span className="truncate">{shownTitle(item.meetingTitle, language)}</span>
          {item.startedAt && (
            <span className="shrink-0 whitespace-pre"> · {ageLabel(item.startedAt, language)}</span>
          )}
        </span>
      </button>
    </li>
  )
}
