// The field for questions about the running meeting.

import { useEffect, useRef, useState } from 'react'
import { languageOfCode, textIn } from '../../../src/shared/interface-language.ts'
import { followAskKey } from '../../app/ask-key.ts'
import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { Button } from '../../ui/button.tsx'
import { KeyCap } from '../../ui/key-cap.tsx'
import { useLanguage } from '../../ui/language.ts'
import { shortcutHint } from '../../ui/shortcut.ts'
import { useSpokenLanguage } from '../spoken-language.ts'
import { askQuestion, useAsk } from './asking.ts'

export function AskBox() {
  const label = textIn(useLanguage(), {
    en: 'Ask Ombrel anything about this meeting',
    zh: '问 Ombrel 关于这场会议的事',
  })
  const [text, setText] = useState('')
  const [hasFocus, setFocus] = useState(false)
  const box = useRef<HTMLInputElement>(null)
  useEffect(() => followAskKey(() => box.current?.focus()), [])

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only watches whether the focus is inside
    <div
      className="grid min-w-0 basis-full gap-2"
      onFocus={() => setFocus(true)}
      onBlur={({ currentTarget, relatedTarget }) => setFocus(currentTarget.contains(relatedTarget))}
    >
      <label className="flex h-8.5 min-w-0 items-center gap-2 rounded-full border border-line bg-card pr-2.5 pl-1.5 shadow-card focus-within:border-ink/45">
        <BotAvatar size={16} />
        <input
          ref={box}
          aria-label={label}
          placeholder={`${label}…`}
          value={text}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || !text.trim()) return
            setText('')
            void askQuestion(text)
          }}
          className="min-w-0 flex-1 truncate bg-transparent text-ink outline-none"
        />
        <KeyCap>{shortcutHint('CommandOrControl+J')}</KeyCap>
      </label>
      {hasFocus && !text && (
        <AskSuggestions
          onAsk={(question) => {
            void askQuestion(question)
            box.current?.focus()
          }}
        />
      )}
    </div>
  )
}

const SUGGESTIONS = {
  zh: ['总结一下到目前的讨论', '现在有哪些行动项？', '对方承诺了什么？'],
  en: ['Summarize the discussion so far', 'What are the action items?', 'What did they commit to?'],
}

/** Suggested questions above the field. In the page they come after it, so that the Tab key goes from the field to them. */
function AskSuggestions({ onAsk }: { onAsk: (question: string) => void }) {
  const language = useSpokenLanguage((spoken) => spoken.language)
  const isAnswering = useAsk(({ asked }) => asked !== null)
  if (isAnswering) return null
  return (
    // A click on a suggestion leaves the focus in the field, so that the user can type the next question at once.
    // biome-ignore lint/a11y/noStaticElementInteractions: only contains the buttons
    <div className="order-first flex flex-wrap gap-1.5" onMouseDown={(event) => event.preventDefault()}>
      {SUGGESTIONS[languageOfCode(language)].map((question) => (
        <Button key={question} size="sm" onClick={() => onAsk(question)}>
          {question}
        </Button>
      ))}
    </div>
  )
}
