// The rows of the conversation, the newest at the end, and what the assistant is doing.

import { Fragment, useLayoutEffect, useRef, useState } from 'react'
import type { RunningTurn } from '../../src/shared/contract/chat.ts'
import { dayLabel } from '../../src/shared/day-labels.ts'
import { Button } from '../ui/button.tsx'
import { useFollowEnd } from '../ui/follow-end.ts'
import { type ChatRow, isBusy, isChinese, unansweredRow, useChat } from './chat-state.ts'
import { sendAgain } from './composer/send-draft.ts'
import { MessageRow } from './message-row.tsx'
import { RunningRow } from './running-row.tsx'

/**
 * Rows are shown from the end in steps of this size. With 150 rows, 60 are shown and the button
 * offers 60 more, then 120 are shown and it offers the last 30.
 */
const PAGE_ROWS = 60
/** As near to the end as this, the view goes on following it. */
const PINNED_PX = 120

export function Thread() {
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  // Whoever writes wants to see what comes of it.
  const ownNewest = useChat(({ rows }) => rows.findLast(({ ownTs }) => ownTs)?.ownTs)
  // The goal is the `ownTs` of the newest row that has one, so it changes when the user sends
  // something, but not when a reply is added.
  useFollowEnd(scroller, content, { within: PINNED_PX, goal: ownNewest })
  return (
    <div ref={scroller} tabIndex={-1} className="min-h-0 flex-1 overflow-y-auto outline-none">
      <div ref={content} className="mx-auto max-w-180 px-6 py-6">
        <Rows scroller={scroller} />
      </div>
    </div>
  )
}

function Rows({ scroller }: { scroller: React.RefObject<HTMLDivElement | null> }) {
  const chat = useChat()
  const { rows, turn } = chat
  const [limit, setLimit] = useState(PAGE_ROWS)
  // Counts from the end, so a new row pushes the oldest shown one out of view until the limit is
  // raised.
  const shown = rows.slice(-limit)
  const busy = isBusy(chat)
  const zh = isChinese(chat)
  const unanswered = unansweredRow(chat)

  /** How far the end was from the top when earlier rows were asked for: what one reads stays where it is. */
  const fromEnd = useRef<number | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each page of rows
  useLayoutEffect(() => {
    // Runs after the new rows are laid out but before they are painted, so the view doesn't jump.
    // If the end was 1900 px away and the content grows to 3500 px, the view scrolls to 1600. On
    // the first render nothing was noted, and the position is left alone.
    const area = scroller.current!
    if (fromEnd.current !== null) area.scrollTop = area.scrollHeight - fromEnd.current
    fromEnd.current = null
  }, [limit])
  // The distance is measured before the limit changes, while the old rows still determine the
  // height.
  const showEarlier = () => {
    fromEnd.current = scroller.current!.scrollHeight - scroller.current!.scrollTop
    setLimit(limit + PAGE_ROWS)
  }

  const hidden = rows.length - shown.length
  const page = Math.min(hidden, PAGE_ROWS)
  return (
    <div className="flex flex-col gap-5">
      {hidden > 0 && (
        <Button variant="quiet" size="sm" onClick={showEarlier} className="self-center">
          {zh ? `显示更早的 ${page} 条` : `Show ${page} earlier`}
        </Button>
      )}
      {shown.map((row, at) => {
        const day = dayLabel(row.ts)
        // The first row shown gets a divider even if its day began among the hidden rows, so the
        // reader can tell which day it belongs to.
        const isNewDay = at === 0 || dayLabel(shown[at - 1]!.ts) !== day
        return (
          <Fragment key={row.ownTs ?? row.ts}>
            {isNewDay && <DayDivider label={day} />}
            <MessageRow
              row={row}
              hasChips={!busy && at === shown.length - 1}
              waiting={waitingLine(row, turn)}
            />
          </Fragment>
        )
      })}
      {unanswered && (
        <Button onClick={() => void sendAgain(unanswered)} className="animate-late self-center">
          {zh ? '重试上一条' : 'Retry last message'}
        </Button>
      )}
      {busy && <RunningRow turn={turn} />}
    </div>
  )
}

function DayDivider({ label }: { label: string }) {
  return (
    <p className="flex items-center gap-3 text-sm text-faint before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
      {label}
    </p>
  )
}

/**
 * Returns a line only for a row whose `ts` is in the turn's waiting list. It is in the language of
 * the message itself, judged by whether it contains a Chinese character, not in that of the chat.
 * An empty label leaves out the brackets too.
 */
function waitingLine({ ts, content }: ChatRow, turn: RunningTurn | null): string | undefined {
  if (!turn?.waiting.includes(ts)) return
  const { label } = turn
  return /[\u4e00-\u9fff]/.test(content)
    ? `上一条${label && `（${label}）`}还在处理，这条排队中…`
    : `Still on the last one${label && ` (${label})`} — this message is queued…`
}
