// The cards that suggest a reminder or a to-do for something that was promised in the running meeting. One click accepts a card.

import { X } from 'lucide-react'
import { type ReactNode, useEffect, useId, useRef } from 'react'
import type { LiveActionSuggestion } from '../../../src/shared/contract/live-actions.ts'
import { whenLabel } from '../../../src/shared/dates/day-labels.ts'
import { momentOf } from '../../../src/shared/dates/days.ts'
import { BETWEEN_NAMES, type InterfaceLanguage } from '../../../src/shared/interface-language.ts'
import { speakerBefore } from '../../../src/shared/meetings/display-speaker.ts'
import { Button } from '../../ui/button.tsx'
import { classes } from '../../ui/classes.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { PlainButton } from '../../ui/plain-button.tsx'
import { useAsk } from '../questions/asking.ts'
import { ActionDialog } from './action-dialog.tsx'
import { ActionIcon } from './action-icon.tsx'
import {
  dismiss,
  followTranscript,
  type LiveActionCard,
  needsReview,
  onActionClick,
  openActionDialog,
  useActions,
} from './suggested-actions.ts'

/**
 * Both languages need the same keys, because components look texts up by the current language. The
 * keys of `verbs` are the types of a suggestion, which actionLabel uses as an index.
 */
const TEXTS = {
  en: {
    list: 'Suggestions',
    misheard: 'name may be misheard',
    dismiss: 'Dismiss',
    checkName: (names: string) => `Check the name: ${names} — click to edit`,
    verbs: { meeting: 'Schedule', remind: 'Remind me', todo: 'Pin it' },
    track: 'Track',
    setTime: 'Set time…',
    check: 'Check…',
    running: 'Working…',
  },
  zh: {
    list: '建议',
    misheard: '名字可能听错了',
    dismiss: '忽略',
    checkName: (names: string) => `看看名字对不对：${names}——点一下修改`,
    verbs: { meeting: '排上日程', remind: '提醒我', todo: '记下来' },
    track: '跟踪',
    setTime: '定时间…',
    check: '看一下…',
    running: '正在处理…',
  },
}

/**
 * The dialog hangs on `edited` and not on a card, so it stays open even if newer cards push its
 * card out of the list. Its key gives each suggestion a dialog with fresh fields.
 */
export function ActionCards() {
  const { list } = TEXTS[useLanguage()]
  const { cards: all, edited } = useActions()
  // With the cards A, B and C, an open answer leaves only C, the newest. The others stay in the
  // store, where they can still expire, and show again once `asked` is null.
  const isAnswerOpen = useAsk(({ asked }) => asked !== null)
  // An open answer needs the room of the others.
  const cards = isAnswerOpen ? all.slice(-1) : all
  // The function that followTranscript returns serves as the cleanup of the effect, so the
  // transcript is followed exactly as long as this component is mounted.
  useEffect(followTranscript, [])
  return (
    <>
      {/* The cards disappear after a while, so screen readers read out each new one. */}
      <div aria-live="polite" aria-relevant="additions" className="shrink-0">
        {cards.length > 0 && (
          <ul aria-label={list} className="grid gap-1.5 px-3 pt-3">
            {cards.map((card) => (
              <ActionCard key={card.suggestion.key} card={card} isAlone={cards.length === 1} />
            ))}
          </ul>
        )}
      </div>
      {edited && <ActionDialog key={edited.key} suggestion={edited} />}
    </>
  )
}

/** With several cards, each title has only one line, so that there is room left for the transcript. */
function ActionCard({ card, isAlone }: { card: LiveActionCard; isAlone: boolean }) {
  const language = useLanguage()
  const texts = TEXTS[language]
  const { suggestion, status } = card
  // Ties both buttons to the title for screen readers. With several cards, "Dismiss" alone would
  // not tell which one is meant.
  const titleId = useId()
  // React fills this before effects run, so the effect below can rely on it. It scrolls once per
  // card: a change of status keeps the key and therefore the mounted row.
  const row = useRef<HTMLLIElement>(null)
  // In a small window, an open answer may leave no room for the card, which goes away after a while.
  useEffect(() => void row.current!.scrollIntoView({ block: 'nearest' }), [])
  // While the action runs or has worked, the title is disabled and the action button is gone, so
  // it can't be started twice from the card. An error brings both back for another try. Dismissing
  // works in every state.
  const mayRun = status === 'ready' || status === 'error'
  return (
    <li
      ref={row}
      className={classes(
        'flex animate-appear items-center gap-2 rounded-lg border py-1.5 pr-1.5 pl-3',
        suggestion.owner === 'other' ? 'border-line bg-card' : 'border-accent/25 bg-accent/6',
      )}
    >
      {suggestion.owner !== 'other' && <ActionIcon type={suggestion.type} />}
      <div className="min-w-0 flex-1">
        <PlainButton
          id={titleId}
          title={tipOf(suggestion, language)}
          disabled={!mayRun}
          onClick={() => openActionDialog(suggestion)}
          className={classes(
            'rounded-sm text-left font-medium wrap-anywhere text-ink',
            isAlone ? 'line-clamp-2' : 'line-clamp-1',
          )}
        >
          {suggestion.owner === 'other' && (
            <span className="mr-1.5 font-normal text-muted">
              {suggestion.speaker === 'Them' ? '↩' : suggestion.speaker}
            </span>
          )}
          {suggestion.title}
          {suggestion.uncertainTerms.length > 0 && (
            <span role="img" aria-label={texts.misheard} className="text-accent">
              {' ?'}
            </span>
          )}
        </PlainButton>
        <Status card={card} />
      </div>
      {mayRun && (
        <Button size="sm" aria-describedby={titleId} onClick={() => onActionClick(suggestion)}>
          {actionLabel(suggestion, texts)}
        </Button>
      )}
      <IconButton
        label={texts.dismiss}
        size="sm"
        icon={<X size={14} />}
        aria-describedby={titleId}
        onClick={() => dismiss(card)}
      />
    </li>
  )
}

/**
 * Doubtful names come before the spoken line. With the uncertain term "An", the tip is "Check the
 * name: An — click to edit"; without one, it is the source text after its speaker.
 */
function tipOf(
  { uncertainTerms, speaker, sourceText }: LiveActionSuggestion,
  language: InterfaceLanguage,
): string {
  if (uncertainTerms.length > 0)
    return TEXTS[language].checkName(uncertainTerms.join(BETWEEN_NAMES[language]))
  return speakerBefore(speaker, language) + sourceText
}

/**
 * The order of the checks matters. A promise of somebody else with a missing time gives "Track",
 * since needsReview does not ask for a time there. The user's own gives "Set time…". "Check…" is
 * left for other doubts, such as an unclear owner or a time that has passed.
 */
function actionLabel(suggestion: LiveActionSuggestion, texts: (typeof TEXTS)['en']): string {
  if (suggestion.owner === 'other') return texts.track
  if (suggestion.missing.length > 0) return texts.setTime
  return needsReview(suggestion) ? texts.check : texts.verbs[suggestion.type]
}

/** The line below the title: first the time of the reminder, then whether it has worked. */
function Status({ card: { suggestion, status, message } }: { card: LiveActionCard }) {
  const language = useLanguage()
  if (status === 'ready') {
    // A to-do shows no time even if it has one. Null means that the card has no second line.
    const at = suggestion.type === 'todo' || !suggestion.whenISO ? null : momentOf(suggestion.whenISO)
    return at && <Line>{whenLabel(at, language)}</Line>
  }
  // After the action "Reminder set" reads "✓ Reminder set", while a failure shows its message
  // alone in the danger colour. The status role lets screen readers announce these changes, which
  // the list, limited to additions, would not.
  return (
    <Line role="status" isError={status === 'error'}>
      {status === 'running' ? TEXTS[language].running : status === 'done' ? `✓ ${message}` : message}
    </Line>
  )
}

/**
 * The time of a reminder comes without a role, because it is no news about the action.
 */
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
