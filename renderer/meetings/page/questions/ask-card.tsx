/*
 * Shows a button that invites questions about the meeting, and puts the panel in its place when it
 * is pressed or the ask key is used. One flag decides which of the two is drawn: the button sets
 * it, the key flips it, and the panel clears it through `onClose`.
 */
import { useEffect, useState } from 'react'
import { followAskKey } from '../../../app/ask-key.ts'
import { BotAvatar } from '../../../avatar/bot-avatar.tsx'
import { KeyCap } from '../../../ui/key-cap.tsx'
import { useLanguage } from '../../../ui/language.ts'
import { shortcutHint } from '../../../ui/shortcut.ts'
import type { ShownMeeting } from '../page-state.ts'
import { AskPanel } from './ask-panel.tsx'
import { ASK_TITLE } from './question-prompts.ts'

const MORE = {
  en: 'She was there — summaries, follow-ups, action items',
  zh: '这场会它也在——总结、跟进、行动项，都可以问',
}

/** Invites the user to ask about the meeting. The panel for questions opens in its place. */
export function AskCard({ meeting }: { meeting: ShownMeeting }) {
  const language = useLanguage()
  const [isOpen, setOpen] = useState(false)

  // The handler is registered once, so it takes the current value from React. If it read `isOpen`,
  // it would keep the `false` of the first render, and the key could not close the panel.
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
        <span className="block truncate text-ink">{ASK_TITLE[language]}</span>
        <span className="block truncate text-sm text-faint">{MORE[language]}</span>
      </span>
      <KeyCap>{shortcutHint('CommandOrControl+J')}</KeyCap>
    </button>
  )
}
