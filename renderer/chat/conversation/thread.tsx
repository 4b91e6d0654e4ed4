// The messages of the conversation, the newest at the end, followed by what the assistant is doing.

import { memo, type RefObject, useRef, useState } from 'react'
import type { RunningTurn } from '../../../src/shared/contract/bot-chat.ts'
import { dayLabel } from '../../../src/shared/dates/day-labels.ts'
import { dayOf } from '../../../src/shared/dates/days.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { languageOfText } from '../../../src/shared/words/language-of-text.ts'
import { showFailure } from '../../app/toast.tsx'
import { useToday } from '../../ui/behaviour/use-now.ts'
import { Button } from '../../ui/button.tsx'
import { useLanguage } from '../../ui/language.ts'
import { chatLanguage, isBusy, unansweredRow, useChat } from '../chat-state.ts'
import { notSentText, sendAgain } from '../composer/send-draft.ts'
import { type ChatRow, rowsWithChips } from '../messages.ts'
import { AssistantRow } from './assistant-row.tsx'
import { useReadingPlace } from './reading-place.ts'
import { RunningRow } from './running-row.tsx'
import { SystemLine } from './system-line.tsx'
import { UserRow } from './user-row.tsx'

const PAGE_ROWS = 60

export function Thread() {
  const scroller = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const newestReply = useRef<HTMLLIElement>(null)
  const holdPlace = useReadingPlace(scroller, content, newestReply)
  return (
    <div
      ref={scroller}
      tabIndex={-1}
      className="relative min-h-28 flex-1 mask-b-from-[calc(100%-20px)] overflow-y-auto outline-none"
    >
      <div ref={content} className="mx-auto flex max-w-180 flex-col gap-5 px-6 py-6">
        <Rows newestReply={newestReply} onMore={holdPlace} />
        <Retry />
        <Running />
      </div>
    </div>
  )
}

interface RowsProps {
  newestReply: RefObject<HTMLLIElement | null>
  /** Called before earlier rows are added at the top. */
  onMore: () => void
}

function Rows({ newestReply, onMore }: RowsProps) {
  const rows = useChat((chat) => chat.rows)
  const listed = useChat((chat) => chat.listed)
  const turn = useChat((chat) => chat.turn)
  const busy = useChat(isBusy)
  const tappable = rowsWithChips(rows)
  const [limit, setLimit] = useState(PAGE_ROWS)
  const hidden = Math.max(0, rows.length - limit)

  const drawn = rows.slice(hidden).map((row, shownAt) => {
    const at = hidden + shownAt
    const isNewest = at === rows.length - 1
    const isNewDay = shownAt === 0 || dayOf(row.ts) !== dayOf(rows[at - 1]!.ts)
    return (
      <li
        key={row.ownTs ?? row.ts}
        ref={isNewest && row.role === 'assistant' ? newestReply : undefined}
        className="flex flex-col gap-5"
      >
        {isNewDay && <DayDivider ts={row.ts} />}
        <MessageRow row={row} hasChips={tappable.includes(row) && !busy} waiting={waitingLine(row, turn)} />
      </li>
    )
  })
  const earlier = Math.max(0, listed - hidden)
  const showMore = () => {
    onMore()
    setLimit(limit + PAGE_ROWS)
  }
  return (
    <>
      {hidden > 0 && <ShowEarlier count={Math.min(hidden, PAGE_ROWS)} onPress={showMore} />}
      {earlier > 0 && <ol className="flex flex-col gap-5">{drawn.slice(0, earlier)}</ol>}
      {/* Screen readers announce the rows that are added here. */}
      <div role="log" className="contents">
        <ol className="flex flex-col gap-5 empty:hidden">{drawn.slice(earlier)}</ol>
      </div>
    </>
  )
}

function ShowEarlier({ count, onPress }: { count: number; onPress: () => void }) {
  const language = useChat(chatLanguage)
  return (
    <Button variant="quiet" size="sm" onClick={onPress} className="self-center">
      {textIn(language, { en: `Show ${count} earlier`, zh: `显示更早的 ${count} 条` })}
    </Button>
  )
}

function DayDivider({ ts }: { ts: number }) {
  const language = useLanguage()
  // Draws the label again at midnight, when "Today" becomes "Yesterday".
  useToday()
  return (
    <p className="flex items-center gap-3 text-sm text-faint before:h-px before:flex-1 before:bg-line after:h-px after:flex-1 after:bg-line">
      {dayLabel(ts, language)}
    </p>
  )
}

/** Returns the text below a message that has to wait. If several messages wait, only the last one has it. */
function waitingLine({ ts, content }: ChatRow, turn: RunningTurn | null): string | undefined {
  if (!turn?.waiting.includes(ts)) return
  if (ts !== turn.waiting.at(-1)) return ''
  const { label } = turn
  return textIn(languageOfText(content), {
    en: `Still on the last one${label && ` (${label})`} — this message is queued…`,
    zh: `上一条${label && `（${label}）`}还在处理，这条排队中…`,
  })
}

function Retry() {
  const unanswered = useChat(unansweredRow)
  const language = useChat(chatLanguage)
  const [isPressed, setPressed] = useState(false)
  if (!unanswered) return null

  async function retry(row: ChatRow) {
    // The message may have pictures, which take a moment to load.
    setPressed(true)
    await sendAgain(row).catch((error) => showFailure(error, notSentText()))
    setPressed(false)
  }

  return (
    <Button disabled={isPressed} onClick={() => void retry(unanswered)} className="animate-late self-center">
      {textIn(language, { en: 'Retry last message', zh: '重试上一条' })}
    </Button>
  )
}

function Running() {
  const busy = useChat(isBusy)
  const turn = useChat((chat) => chat.turn)
  // The card of an agent already shows that it is working.
  const isShownOnCard = useChat(({ rows }) => rows.at(-1)?.run?.state === 'running')
  const hasOutput = useChat(({ output }) => output !== '')
  return busy && !(isShownOnCard && turn?.status === '' && !hasOutput) && <RunningRow turn={turn} />
}

interface MessageRowProps {
  row: ChatRow
  /** Whether the suggested answers are shown. They never are while the assistant is working. */
  hasChips: boolean
  /** Says why the message has to wait. Empty if another row says so. */
  waiting?: string
}

const MessageRow = memo(function MessageRow({ row, hasChips, waiting }: MessageRowProps) {
  if (row.role === 'user') return <UserRow row={row} waiting={waiting} />
  if (row.role === 'assistant') return <AssistantRow row={row} hasChips={hasChips} />
  return <SystemLine>{row.content}</SystemLine>
})
