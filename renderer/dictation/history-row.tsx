/*
 * Shows one past dictation as a row that opens to reveal its details and can be copied, deleted
 * or, if it failed, retried. The entry and the expanded state come from the parent, and a click on
 * the row reports back through `onToggle`. What the row shows depends mostly on the entry's
 * status: `ok`, `empty` or an error. Only the retry button keeps state of its own, for as long as
 * its request runs.
 */
import { RotateCw, Trash2 } from 'lucide-react'
import { useId, useState } from 'react'
import type { DictationHistoryEntry } from '../../src/shared/contract/history.ts'
import { timeOfDay } from '../../src/shared/dates/day-labels.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { CopyIconButton } from '../app/copy-button.tsx'
import { copyText } from '../app/copy-text.ts'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { Chip } from '../ui/chip.tsx'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { ListRow } from '../ui/list-row.tsx'
import { removeEntry } from './history-list.ts'
import { MODE_LABELS } from './mode-labels.ts'

const TEXTS = {
  en: {
    notProcessed: "Couldn't process this dictation",
    nothing: 'Nothing was captured',
    silent: 'Audio is silent.',
    raw: 'Raw transcript',
    retriedAt: (time: string) => `Retried at ${time}`,
    delete: 'Delete',
    retry: 'Retry',
    retryMore: 'Run the model again on the raw transcript',
    retrying: 'Retrying…',
    retried: 'Retried',
    notRetried: "Couldn't retry that one — try again.",
  },
  zh: {
    notProcessed: '没能处理这条听写',
    nothing: '没录到内容',
    silent: '录音里没有声音。',
    raw: '原始转写',
    retriedAt: (time: string) => `${time} 重试过`,
    delete: '删除',
    retry: '重试',
    retryMore: '让模型重新处理原始转写',
    retrying: '正在重试…',
    retried: '已重试',
    notRetried: '没能重试，再试一次。',
  },
}

/**
 * Used for both the time of the dictation and that of its retry, so the two read alike.
 */
const clock = (ts: number) => timeOfDay(new Date(ts))

interface HistoryRowProps {
  entry: DictationHistoryEntry
  isExpanded: boolean
  onToggle: () => void
}

/**
 * Raw text and result are kept apart: the line shows the result, and the details add the raw
 * transcript only where it differs. The details of an entry with nothing to add are an empty box,
 * which the `empty:hidden` class takes out of the layout.
 */
export function HistoryRow({ entry, isExpanded, onToggle }: HistoryRowProps) {
  const { ts, mode, raw, result, status, error } = entry
  const language = useLanguage()
  const texts = TEXTS[language]
  // Ties the delete button to the row's text, so that a screen reader can tell the many buttons
  // named "Delete" apart.
  const lineId = useId()
  // Null for a plain dictation, which then gets no chip.
  const label = MODE_LABELS[mode]
  // A question that was sent to the chat has its answer there, so here only the question can be copied.
  const text = mode === 'ask' && result.startsWith('→') ? raw : result || raw

  // A click does two things: it opens or closes the row, and it copies the text if the dictation
  // succeeded. The text of a failed one can still be copied with its button, if it has any.
  function press() {
    onToggle()
    if (status === 'ok' && text) void copyText(text)
  }

  return (
    <ListRow
      as="div"
      title={status === 'empty' ? texts.nothing : undefined}
      onClick={press}
      details={
        isExpanded ? (
          <div className="space-y-1.5 pb-2 pl-14 wrap-anywhere text-muted select-text empty:hidden">
            {status === 'error' && <p>{error || texts.notProcessed}</p>}
            {status === 'ok' && raw && raw !== result && (
              <div>
                <p className="text-sm text-faint">{texts.raw}</p>
                <p className="whitespace-pre-wrap">{raw}</p>
              </div>
            )}
            {entry.retriedAt && (
              <p className="text-sm text-faint">{texts.retriedAt(clock(entry.retriedAt))}</p>
            )}
          </div>
        ) : null
      }
      actions={
        <>
          {text && <CopyIconButton isAlwaysVisible getText={() => text} />}
          <IconButton
            label={texts.delete}
            aria-describedby={lineId}
            size="sm"
            icon={<Trash2 size={13} />}
            onClick={() => removeEntry(entry)}
          />
        </>
      }
      end={status === 'error' && raw.trim() && <RetryButton id={entry.id} />}
    >
      <span className="flex items-start gap-3">
        <span className="w-9 shrink-0 text-sm leading-[19px] text-faint tabular-nums">{clock(ts)}</span>
        {label && <Chip className="shrink-0">{label[language]}</Chip>}
        <span
          id={lineId}
          className={classes(
            'min-w-0 flex-1',
            isExpanded ? 'whitespace-pre-wrap wrap-anywhere' : 'truncate',
            status === 'ok' ? 'text-ink' : 'text-muted',
          )}
        >
          {mainLine(entry, isExpanded, language)}
        </span>
      </span>
    </ListRow>
  )
}

/**
 * Chooses the text of the row itself. A failed entry shows its error while closed and the raw
 * transcript once opened, since the details then show the error. Without a transcript, the error
 * stays in the line, and without an error text the general message takes its place.
 */
function mainLine(
  { status, raw, result, error }: DictationHistoryEntry,
  isExpanded: boolean,
  language: InterfaceLanguage,
): string {
  if (status === 'empty') return TEXTS[language].silent
  if (status === 'ok') return result
  return (isExpanded && raw) || error || TEXTS[language].notProcessed
}

/**
 * The row offers this only for a failed entry whose raw transcript isn't blank, as the model works
 * from that transcript.
 */
function RetryButton({ id }: { id: string }) {
  const [isRetrying, setRetrying] = useState(false)
  const texts = TEXTS[useLanguage()]

  // The new result isn't written here: the row shows it once its parent passes a changed entry.
  async function retry() {
    setRetrying(true)
    try {
      await ombrel.history.retry(id)
      showActionToast(texts.retried)
    } catch (error) {
      showFailure(error, texts.notRetried)
    }
    // Reached after success and failure alike, since the `catch` above handles the error.
    // Otherwise a failed retry would leave the button busy.
    setRetrying(false)
  }
  return (
    <Button
      size="sm"
      variant="quiet"
      title={texts.retryMore}
      busy={isRetrying}
      icon={<RotateCw size={12} />}
      onClick={retry}
    >
      {isRetrying ? texts.retrying : texts.retry}
    </Button>
  )
}
