// One row of the conversation: what the user wrote, what the assistant answered, or a line of the application itself.

import { Clock, FileText } from 'lucide-react'
import { memo, type ReactNode, useEffect, useState } from 'react'
import { splitChips } from '../../src/shared/action-chip.ts'
import { CopyIconButton } from '../app/copy-icon-button.tsx'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { Markdown } from '../markdown/markdown.tsx'
import { ombrel } from '../ombrel.ts'
import { classes } from '../ui/classes.ts'
import { PictureButton } from '../ui/picture-button.tsx'
import { Skeleton } from '../ui/skeleton.tsx'
import { splitBubbles } from './bubbles.ts'
import type { ChatRow } from './chat-state.ts'
import { Chips, offeredChips } from './chips.tsx'
import { MessageActions, Time } from './message-actions.tsx'
import { SourcesRow } from './sources-row.tsx'

interface MessageRowProps {
  row: ChatRow
  /** Only the newest row offers them, and only while no turn runs. */
  hasChips: boolean
  /** Says that the message waits, and for what. */
  waiting?: string
}

export const MessageRow = memo(function MessageRow({ row, hasChips, waiting }: MessageRowProps) {
  if (row.role === 'user') return <UserRow row={row} waiting={waiting} />
  if (row.role === 'assistant') return <AssistantRow row={row} hasChips={hasChips} />
  return <SystemLine>{row.content}</SystemLine>
})

export function SystemLine({ children }: { children: ReactNode }) {
  return (
    <p className="mx-auto w-fit max-w-full rounded-lg bg-ink/5 px-3 py-1.5 text-center wrap-anywhere whitespace-pre-wrap text-muted select-text">
      {children}
    </p>
  )
}

function UserRow({ row, waiting }: { row: ChatRow; waiting?: string }) {
  const { content, ts, files, problem } = row
  return (
    <div className="group">
      <span className="sr-only">You:</span>
      <div className="flex items-center justify-end gap-1">
        <span className="flex shrink-0 items-center opacity-0 transition-opacity group-focus-within:opacity-100 group-hover:opacity-100">
          <Time ts={ts} />
          <CopyIconButton isSteady title="Copy" getText={() => content} />
        </span>
        <div
          className={classes(
            'max-w-[min(80%,34rem)] min-w-0 rounded-xl bg-canvas px-3.5 py-2 transition-opacity dark:bg-card',
            waiting && 'opacity-60',
          )}
        >
          {files && files.length > 0 && <FileNames names={files.map(({ name }) => name)} />}
          <Pictures row={row} />
          <p className="text-read wrap-anywhere whitespace-pre-wrap text-ink select-text">{content}</p>
        </div>
      </div>
      {waiting && (
        <p className="mt-1.5 flex items-center justify-end gap-1.5 text-sm text-muted">
          <Clock size={12} aria-hidden className="shrink-0" />
          {waiting}
        </p>
      )}
      {problem && (
        <div className="mt-5">
          <SystemLine>{problem}</SystemLine>
        </div>
      )}
    </div>
  )
}

function FileNames({ names }: { names: string[] }) {
  return (
    <ul className="mb-1.5 flex flex-wrap gap-1.5">
      {names.map((name) => (
        <li
          key={name}
          title={name}
          className="flex h-6 max-w-60 min-w-0 items-center gap-1.5 rounded-md bg-card px-2 text-sm text-muted dark:bg-ink/8"
        >
          <FileText size={12} aria-hidden className="shrink-0" />
          <span className="truncate">{name}</span>
        </li>
      ))}
    </ul>
  )
}

function Pictures({ row: { ts, images, hasImages } }: { row: ChatRow }) {
  const [fetched, setFetched] = useState<string[] | null>(null)
  const isMissing = hasImages === true && !images
  useEffect(() => {
    if (!isMissing) return
    let isGone = false
    ombrel.bot.images(ts).then(
      (pictures) => isGone || setFetched(pictures),
      () => isGone || setFetched([]),
    )
    return () => {
      isGone = true
    }
  }, [ts, isMissing])

  if (isMissing && !fetched) return <Skeleton className="mb-1.5 h-28 w-40" />
  const shown = images ?? fetched ?? []
  if (shown.length === 0) return null
  return (
    <div className="mb-1.5 flex flex-wrap gap-1.5">
      {shown.map((url, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may stand there twice
        <PictureButton key={at} url={url} className="h-28 max-w-full object-contain" />
      ))}
    </div>
  )
}

function AssistantRow({ row, hasChips }: { row: ChatRow; hasChips: boolean }) {
  const { content, suggestions, sources, backend } = row
  const { text, chips } = suggestions?.length ? { text: content, chips: suggestions } : splitChips(content)
  const offered = hasChips ? offeredChips(chips) : []
  return (
    <div className="group">
      {backend && <AssistantName />}
      {text.trim() && (
        <div className="divide-y divide-line">
          {splitBubbles(chips.length > 0 ? text : content).map((part, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a part of a text has nothing but its place
            <Markdown key={at} content={part} className="not-first:pt-3 not-last:pb-3" />
          ))}
        </div>
      )}
      {offered.length > 0 && <Chips chips={offered} />}
      {sources && sources.length > 0 && <SourcesRow sources={sources} />}
      <MessageActions row={row} />
    </div>
  )
}

export function AssistantName({ isAtWork, children }: { isAtWork?: boolean; children?: ReactNode }) {
  return (
    <p className="mb-1.5 flex items-center gap-2 font-medium text-ink">
      <BotAvatar size={18} className={classes(isAtWork && 'animate-breathe')} />
      Ombrel
      {children}
    </p>
  )
}
