// Where the user asks about the running meeting.

import { useEffect, useRef, useState } from 'react'
import { followAskKey } from '../../app/ask-key.ts'
import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { Button } from '../../ui/button.tsx'
import { KeyCap } from '../../ui/key-cap.tsx'
import { shortcutHint } from '../../ui/shortcut.ts'
import { isSubmitEnter } from '../../ui/submit-enter.ts'
import { useLive } from '../recording.ts'
import { dismissAnswer, submitAsk, useAsk } from './asking.ts'

/** Tells when the user has turned to the empty field. */
export function AskBox({ onIdle }: { onIdle: (isIdle: boolean) => void }) {
  const [text, setText] = useState('')
  const [hasFocus, setFocus] = useState(false)
  const isIdle = hasFocus && !text
  useEffect(() => onIdle(isIdle), [isIdle, onIdle])
  const box = useRef<HTMLInputElement>(null)
  useEffect(() => followAskKey(() => box.current?.focus()), [])

  return (
    <label className="flex h-8.5 min-w-0 basis-full items-center gap-2 rounded-full border border-line bg-card pr-2.5 pl-1.5 shadow-card focus-within:border-ink/45">
      <BotAvatar size={16} />
      <input
        ref={box}
        aria-label="Ask Ombrel anything about this meeting"
        placeholder="Ask Ombrel anything about this meeting…"
        value={text}
        onChange={(event) => setText(event.target.value)}
        onFocus={() => setFocus(true)}
        onBlur={() => setFocus(false)}
        onKeyDown={(event) => {
          if (event.key === 'Escape' && !event.nativeEvent.isComposing) dismissAnswer()
          if (!isSubmitEnter(event) || !text.trim()) return
          setText('')
          void submitAsk(text)
        }}
        className="min-w-0 flex-1 truncate bg-transparent text-ink outline-none"
      />
      <KeyCap>{shortcutHint('CommandOrControl+J')}</KeyCap>
    </label>
  )
}

const SUGGESTIONS = {
  zh: ['总结一下到目前的讨论', '现在有哪些行动项？', '对方承诺了什么？'],
  en: ['Summarize the discussion so far', 'What are the action items?', 'What did they commit to?'],
}

/** For whoever knows no question yet. */
export function AskSuggestions() {
  const language = useLive((live) => live.language)
  const isAnswering = useAsk(({ asked }) => asked !== null)
  if (isAnswering) return null
  return (
    // A press keeps the focus where it is: the next question can be typed at once.
    // biome-ignore lint/a11y/noStaticElementInteractions: it only holds the buttons
    <div
      className="flex shrink-0 flex-wrap gap-1.5 px-3 pt-2"
      onMouseDown={(event) => event.preventDefault()}
    >
      {SUGGESTIONS[/^(?:zh|yue)/.test(language) ? 'zh' : 'en'].map((question) => (
        <Button key={question} size="sm" onClick={() => submitAsk(question)}>
          {question}
        </Button>
      ))}
    </div>
  )
}
