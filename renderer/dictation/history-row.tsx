import { RotateCw, Trash2 } from 'lucide-react'
import { useId, useState } from 'react'
import type { DictationHistoryEntry } from '../../src/shared/contract/dictation.ts'
import { timeOfDay } from '../../src/shared/dates/day-labels.ts'
import { CopyIconButton } from '../app/copy-icon-button.tsx'
import { showActionToast, showFailure } from '../app/toast.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { Chip } from '../ui/chip.tsx'
import { classes } from '../ui/classes.ts'
import { IconButton } from '../ui/icon-button.tsx'
import { removeEntry } from './history-list.ts'
import { MODE_LABELS } from './mode-labels.ts'

const NOT_PROCESSED = "Couldn't process this dictation"

const clock = (ts: number) => timeOfDay(new Date(ts))

interface HistoryRowProps {
  entry: DictationHistoryEntry
  isExpanded: boolean
  onToggle: () => void
}

export function HistoryRow({ entry, isExpanded, onToggle }: HistoryRowProps) {
  const { ts, mode, raw, result, status, error } = entry
  const details = useId()
  // A question that was sent to the chat has its answer there, so here only the question can be copied.
  const text = mode === 'ask' && result.startsWith('→') ? raw : result || raw

  function press() {
    onToggle()
    if (status !== 'ok' || !text) return
    ombrel.clipboard.write(text).then(
      () => showActionToast('Copied'),
      () => showActionToast("Couldn't copy", 'error'),
    )
  }

  return (
    <div className="group flex items-start gap-1 rounded-md pr-2 transition-colors hover:bg-ink/4">
      <div className="min-w-0 flex-1">
        <button
          type="button"
          aria-expanded={isExpanded}
          aria-controls={details}
          title={status === 'empty' ? 'Nothing was captured' : undefined}
          onClick={press}
          className="flex w-full items-start gap-3 rounded-md py-2 pl-3 text-left -outline-offset-2"
        >
          <span className="w-9 shrink-0 text-sm leading-[19px] text-faint tabular-nums">{clock(ts)}</span>
          {MODE_LABELS[mode] && <Chip className="shrink-0">{MODE_LABELS[mode]}</Chip>}
          <span
            className={classes(
              'min-w-0 flex-1',
              isExpanded ? 'whitespace-pre-wrap wrap-anywhere' : 'truncate',
              status === 'ok' ? 'text-ink' : 'text-muted',
            )}
          >
            {mainLine(entry, isExpanded)}
          </span>
        </button>
        <div id={details}>
          {isExpanded && (
            <div className="space-y-1.5 pb-2.5 pl-15 wrap-anywhere text-muted select-text empty:hidden">
              {status === 'error' && <p>{error || NOT_PROCESSED}</p>}
              {status === 'ok' && raw && raw !== result && (
                <div>
                  <p className="text-sm text-faint">Raw transcript</p>
                  <p className="whitespace-pre-wrap">{raw}</p>
                </div>
              )}
              {entry.retriedAt && <p className="text-sm text-faint">Retried at {clock(entry.retriedAt)}</p>}
            </div>
          )}
        </div>
      </div>
      <div className="flex shrink-0 items-center py-1.5">
        {status === 'error' && raw.trim() && <RetryButton id={entry.id} />}
        {text && <CopyIconButton title="Copy" getText={() => text} />}
        <IconButton
          label="Delete"
          size="sm"
          icon={<Trash2 size={13} />}
          onClick={() => removeEntry(entry)}
          className="opacity-0 group-hover:opacity-100 focus-visible:opacity-100"
        />
      </div>
    </div>
  )
}

function mainLine({ status, raw, result, error }: DictationHistoryEntry, isExpanded: boolean): string {
  if (status === 'empty') return 'Audio is silent.'
  if (status === 'ok') return result
  return (isExpanded && raw) || error || NOT_PROCESSED
}

function RetryButton({ id }: { id: string }) {
  const [isRetrying, setRetrying] = useState(false)

  async function retry() {
    setRetrying(true)
    try {
      await ombrel.history.retry(id)
      showActionToast('Retried')
    } catch (error) {
      showFailure(error, "Couldn't retry that one — try again.")
    }
    setRetrying(false)
  }
  return (
    <Button
      size="sm"
      variant="quiet"
      title="Run the model again on the raw transcript"
      busy={isRetrying}
      icon={<RotateCw size={12} />}
      onClick={retry}
    >
      {isRetrying ? 'Retrying…' : 'Retry'}
    </Button>
  )
}
