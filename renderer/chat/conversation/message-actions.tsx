import { ThumbsDown, ThumbsUp } from 'lucide-react'
import { messageTime } from '../../../src/shared/dates/day-labels.ts'
import { textToCopy } from '../../../src/shared/meetings/own-notes.ts'
import { CopyIconButton } from '../../app/copy-button.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { rateRow } from '../chat-state.ts'
import type { ChatRow } from '../messages.ts'

const RATINGS = [
  { rating: 'up', Icon: ThumbsUp },
  { rating: 'down', Icon: ThumbsDown },
] as const

const TEXTS = {
  en: { up: 'Good response', down: 'Bad response' },
  zh: { up: '回答得好', down: '回答得不好' },
}

/**
 * The buttons below a reply of the assistant, to copy or rate it. They are visible while the pointer or the focus is in the row,
 * and always if the reply is rated. They lie mostly in the gap between two rows, so that there is no empty space while they are
 * hidden.
 */
export function MessageActions({ row }: { row: ChatRow }) {
  const { content, ts, feedback } = row
  const texts = TEXTS[useLanguage()]
  return (
    <div
      aria-live="off"
      className={classes(
        'mt-1 -mb-4 -ml-1.5 flex h-6 items-center gap-0.5 transition-opacity',
        !feedback && 'opacity-0 group-focus-within:opacity-100 group-hover:opacity-100',
      )}
    >
      {content.trim() && <CopyIconButton isAlwaysVisible getText={() => textToCopy(content)} />}
      {RATINGS.map(({ rating, Icon }) => (
        <IconButton
          key={rating}
          label={texts[rating]}
          size="sm"
          icon={<Icon size={13} fill={feedback === rating ? 'currentColor' : 'none'} />}
          pressed={feedback === rating}
          onClick={() => void rateRow(row, feedback === rating ? null : rating)}
        />
      ))}
      <Time ts={ts} />
    </div>
  )
}

export function Time({ ts }: { ts: number }) {
  const language = useLanguage()
  return <time className="px-1 text-xs text-faint tabular-nums">{messageTime(ts, language)}</time>
}
