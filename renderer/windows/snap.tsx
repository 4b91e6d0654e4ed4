// The card in the corner of the screen after a screenshot, on which the user chooses what to do with it.

import { BookOpen, Copy, X } from 'lucide-react'
import { useEffect } from 'react'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { Button } from '../ui/button.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { answerSnap, followSnaps, useSnap } from './snap-state.ts'

const TEXTS = {
  en: {
    name: 'Screenshot',
    preview: 'Screenshot preview',
    discard: 'Discard (Esc)',
    copy: 'Copy',
    keep: 'Knowledge',
    keepMore: 'Ombrel reads the screenshot with a vision model and saves it as a searchable Knowledge doc',
    ask: 'Ask Ombrel',
    askMore: 'Send the text to Ombrel in Chat',
  },
  zh: {
    name: '截图',
    preview: '截图预览',
    discard: '丢弃（Esc）',
    copy: '复制',
    keep: '知识库',
    keepMore: 'Ombrel 用视觉模型读取截图，存成知识库里可以搜索的文档',
    ask: '问 Ombrel',
    askMore: '把文字发给聊天里的 Ombrel',
  },
}

/**
 * Draws the current screenshot with four choices: discard, copy, keep and ask. Each goes through
 * answerSnap, which sets isAnswered before it sends the action, and that disables all four buttons
 * together. The next screenshot sets it back to false.
 */
export function SnapActions() {
  const texts = TEXTS[useLanguage()]
  const { preview, isAnswered } = useSnap()
  // followSnaps returns the function that stops it, and React calls that as the cleanup.
  useEffect(followSnaps, [])
  useEffect(() => {
    // Escape does the same as the discard button, but no disabled button holds it back. answerSnap
    // itself ignores it before the first screenshot and after a choice. It reads the state at the
    // time of the key press, so the listener can stay registered from the first render on.
    const leave = ({ key }: KeyboardEvent) => key === 'Escape' && answerSnap('cancel')
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [])

  // This has to stay below the hooks, because React needs the same hooks in the same order in each
  // render, with or without a screenshot.
  if (!preview) return null
  return (
    <div className="flex h-full flex-col justify-end p-3">
      <article
        aria-label={texts.name}
        className="flex min-h-0 animate-arrive flex-col gap-3 rounded-xl bg-surface p-3 shadow-float"
      >
        <div className="relative mx-auto flex min-h-0 max-w-full">
          <img
            src={preview.thumb}
            alt={texts.preview}
            draggable={false}
            className="min-h-12 min-w-12 rounded-md border border-line object-contain"
          />
          <IconButton
            label={texts.discard}
            size="sm"
            icon={<X size={14} />}
            disabled={isAnswered}
            onClick={() => answerSnap('cancel')}
            isRound
            className="absolute -top-1.5 -right-1.5 bg-surface shadow-float"
          />
        </div>
        <div className="flex shrink-0 justify-center gap-1.5">
          <Button
            icon={<Copy size={14} aria-hidden />}
            disabled={isAnswered}
            onClick={() => answerSnap('copy')}
          >
            {texts.copy}
          </Button>
          <Button
            icon={<BookOpen size={14} aria-hidden />}
            title={texts.keepMore}
            disabled={isAnswered}
            onClick={() => answerSnap('memory')}
          >
            {texts.keep}
          </Button>
          <Button
            variant="accent"
            icon={<BotAvatar size={14} />}
            title={texts.askMore}
            disabled={isAnswered}
            onClick={() => answerSnap('ask')}
          >
            {texts.ask}
          </Button>
        </div>
      </article>
    </div>
  )
}
