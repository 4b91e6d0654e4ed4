import { useEffect } from 'react'
import type { AiSessionRow } from '../../../src/shared/contract/knowledge.ts'
import { shortDate } from '../../../src/shared/dates/day-labels.ts'
import { Button } from '../../ui/button.tsx'
import { findChats, importChat, pickExport, useAddForm } from './add-form.ts'

export function AiChatsTab() {
  const chats = useAddForm((form) => form.chats)
  useEffect(() => void findChats(), [])
  return (
    <>
      <div className="flex items-start justify-between gap-4">
        <p className="text-muted">
          Local Claude Code sessions — pick one to distill. Nothing is imported automatically.
        </p>
        <Button
          size="sm"
          title="In claude.ai, export your data (Settings → Privacy → Export data), then choose the conversations.json from the zip."
          onClick={() => void pickExport()}
        >
          Claude.ai export…
        </Button>
      </div>
      {!chats && (
        <p role="status" className="py-8 text-center text-muted">
          Scanning…
        </p>
      )}
      {chats?.length === 0 && (
        <p className="py-8 text-center text-muted">No Claude Code sessions found on this Mac.</p>
      )}
      <ul className="mt-3 grid grid-cols-1 gap-1">
        {chats?.map((chat) => (
          <Chat key={chat.id} chat={chat} />
        ))}
      </ul>
    </>
  )
}

function Chat({ chat }: { chat: AiSessionRow }) {
  const importing = useAddForm((form) => form.importing)
  const { id, title, project, mtime, sizeKb, preview } = chat
  return (
    <li className="flex items-center gap-3 py-1.5">
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium text-ink">{title}</p>
        <p className="truncate text-sm text-muted">
          {project} · {shortDate(mtime)} · {Math.max(sizeKb, 1)} KB
          {!preview.startsWith(title) && ` — ${preview}`}
        </p>
      </div>
      <Button
        size="sm"
        aria-label={`Import ${title}`}
        busy={importing === id}
        disabled={importing !== null}
        onClick={() => void importChat(chat)}
      >
        {importing === id ? 'Importing…' : 'Import'}
      </Button>
    </li>
  )
}
