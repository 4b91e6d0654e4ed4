// What was promised in the meeting, as cards of which one click makes a reminder or a to-do.

import { X } from 'lucide-react'
import { type ReactNode, useEffect, useId } from 'react'
import type { LiveActionSuggestion } from '../../src/shared/contract/recording.ts'
import { whenLabel } from '../../src/shared/dates/day-labels.ts'
import { momentOf } from '../../src/shared/dates/days.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { ActionDialog } from './action-dialog.tsx'
import { ActionIcon } from './action-icon.tsx'
import {
  dismiss,
  followTalk,
  type LiveActionCard,
  needsReview,
  onActionClick,
  openClarify,
  useActions,
} from './live-actions.ts'

/**
 * Mounting this component starts the watch for promises: followTalk reads the current transcript
 * at once and then listens, and the function it returns ends the listening and the sweep of old
 * cards on unmount. The cards stay in the useActions store, so they outlast this component.
 */
export function ActionCards() {
  const { cards, edited } = useActions()
  useEffect(followTalk, [])
  // The dialog depends on the edited suggestion alone, so it stays open even when newer cards have
  // pushed its own card out of the list. Its key makes React build a new dialog for another
  // suggestion instead of keeping the fields of the last one.
  return (
    <>
      {cards.length > 0 && (
        <ul aria-label="Suggestions" className="grid shrink-0 gap-1.5 px-3 pt-3">
          {cards.map((card) => (
            <ActionCard key={card.s.key} card={card} isAlone={cards.length === 1} />
          ))}
        </ul>
      )}
      {edited && <ActionDialog key={edited.key} s={edited} />}
    </>
  )
}

/** Several cards leave less room to each: the transcript above them goes on. */
function ActionCard({ card, isAlone }: { card: LiveActionCard; isAlone: boolean }) {
  const { s, status } = card
  // The buttons read the same on several cards, so they point to this id to tell a screen reader
  // which suggestion they belong to.
  const titleId = useId()
  // A failed card can be run again. While an action runs and after it is done, the title is
  // disabled and the action button is gone, so a second click can't start it twice.
  const mayRun = status === 'ready' || status === 'error'
  return (
    <li
      className={classes(
        'flex animate-appear items-center gap-2 rounded-lg border py-1.5 pr-1.5 pl-3',
        s.owner === 'other' ? 'border-line bg-card' : 'border-accent/25 bg-accent/6',
      )}
    >
      {s.owner !== 'other' && <ActionIcon type={s.type} />}
      <div className="min-w-0 flex-1">
        <button
          type="button"
          id={titleId}
          title={tipOf(s)}
          disabled={!mayRun}
          onClick={() => openClarify(s)}
          className={classes(
            'rounded-sm text-left font-medium wrap-anywhere text-ink',
            isAlone ? 'line-clamp-2' : 'line-clamp-1',
          )}
        >
          {s.owner === 'other' && (
            <span className="mr-1.5 font-normal text-muted">{s.speaker === 'Them' ? '↩' : s.speaker}</span>
          )}
          {s.title}
          {s.uncertainTerms.length > 0 && (
            <span role="img" aria-label="name may be misheard" className="text-accent">
              {' ?'}
            </span>
          )}
        </button>
        <Status card={card} />
      </div>
      {mayRun && (
        <Button size="sm" aria-describedby={titleId} onClick={() => onActionClick(s)}>
          {actionLabel(s)}
        </Button>
      )}
      <IconButton
        label="Dismiss"
        size="sm"
        icon={<X size={14} />}
        aria-describedby={titleId}
        onClick={() => dismiss(card)}
      />
    </li>
  )
}

/**
 * A doubtful name matters more than the quote, so it takes the place of speaker and source text.
 */
function tipOf({ uncertainTerms, speaker, sourceText }: LiveActionSuggestion): string {
  return uncertainTerms.length > 0
    ? `Check the name: ${uncertainTerms.join(', ')} — click to edit`
    : `${speaker}: ${sourceText}`
}

const ACTION_VERB = { meeting: 'Schedule', remind: 'Remind me', todo: 'Pin it' }

/**
 * The order decides: a promise by someone else reads "Track" even if its time is missing. The
 * labels "Set time…" and "Check…" stand for suggestions that needsReview sends to the dialog
 * first; a verb means that the click acts at once.
 */
function actionLabel(s: LiveActionSuggestion): string {
  if (s.owner === 'other') return 'Track'
  if (s.missing.length > 0) return 'Set time…'
  return needsReview(s) ? 'Check…' : ACTION_VERB[s.type]
}

/** When it would remind, and then what came of it. */
function Status({ card: { s, status, message } }: { card: LiveActionCard }) {
  if (status === 'ready') {
    // A to-do shows no time here even if it has one, and without a readable time the line is left
    // out.
    const at = s.type === 'todo' || !s.whenISO ? null : momentOf(s.whenISO)
    return at && <Line>{whenLabel(at)}</Line>
  }
  return (
    <Line role="status" isError={status === 'error'}>
      {status === 'running' ? 'Working…' : status === 'done' ? `✓ ${message}` : message}
    </Line>
  )
}

function Line({ role, isError, children }: { role?: 'status'; isError?: boolean; children: ReactNode }) {
  return (
    <p
      role={role}
      className={classes('text-sm text-pretty tabular-nums', isError ? 'text-danger' : 'text-muted')}
    >
      {children}
    </p>
  )
}
