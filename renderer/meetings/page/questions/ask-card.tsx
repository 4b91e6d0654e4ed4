import { useEffect, useState } from 'react'
import type { MeetingRecord } from '../../../../src/shared/contract/meetings.ts'
import { followAskKey } from '../../../app/ask-key.ts'
import { BotAvatar } from '../../../avatar/bot-avatar.tsx'
import { KeyCap } from '../../../ui/key-cap.tsx'
import { shortcutHint } from '../../../ui/shortcut.ts'
import { AskPanel } from './ask-panel.tsx'

/** Invites the user to ask about the meeting. The panel for questions opens in its place. */
export function AskCard({ meeting }: { meeting: MeetingRecord }) {
  const [isOpen, setOpen] = useState(false)

  useEffect(() => followAskKey(() => setOpen((wasOpen) => !wasOpen)), [])

  if (isOpen) {
    return <AskPanel meeting={meeting} onClose={() => setOpen(false)} />
  }
  return (
    <button
      type="button"
      onClick={() => setOpen(true)}
      className="flex w-full items-center gap-2.5 rounded-xl bg-card px-3 py-2 text-left shadow-float transition-colors hover:bg-ink/4"
    >
      <BotAvatar size={18} />
      <span className="min-w-0 flex-1">
        <span className="block truncate text-ink">Ask Ombrel about this meeting</span>
        <span className="block truncate text-sm text-faint">
          She was there — summaries, follow-ups, action items
        </span>
      </span>
      <KeyCap>{shortcutHint('CommandOrControl+J')}</KeyCap>
    </button>
  )
}
