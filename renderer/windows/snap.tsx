// The card in the corner of the screen after a screenshot, on which the user chooses what to do with it.

import { BookOpen, Copy, X } from 'lucide-react'
import { useEffect } from 'react'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { Button } from '../ui/button.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { answerSnap, followSnaps, useSnap } from './snap-state.ts'

export function SnapActions() {
  const { preview, isAnswered } = useSnap()
  useEffect(followSnaps, [])
  useEffect(() => {
    const leave = ({ key }: KeyboardEvent) => key === 'Escape' && answerSnap('cancel')
    window.addEventListener('keydown', leave)
    return () => window.removeEventListener('keydown', leave)
  }, [])

  if (!preview) return null
  return (
    <div className="flex h-full flex-col justify-end p-3">
      <article
        aria-label="Screenshot"
        className="flex min-h-0 animate-arrive flex-col gap-3 rounded-xl bg-surface p-3 shadow-float"
      >
        <div className="relative mx-auto flex min-h-0 max-w-full">
          <img
            src={preview.thumb}
            alt="Screenshot preview"
            draggable={false}
            className="min-h-12 min-w-12 rounded-md border border-line object-contain"
          />
          <IconButton
            label="Discard (Esc)"
            size="sm"
            icon={<X size={14} />}
            disabled={isAnswered}
            onClick={() => answerSnap('cancel')}
            className="absolute -top-1.5 -right-1.5 rounded-full bg-surface shadow-float"
          />
        </div>
        <div className="flex shrink-0 justify-center gap-1.5">
          <Button
            icon={<Copy size={14} aria-hidden />}
            disabled={isAnswered}
            onClick={() => answerSnap('copy')}
          >
            Copy
          </Button>
          <Button
            icon={<BookOpen size={14} aria-hidden />}
            title="Ombrel reads the screenshot with a vision model and saves it as a searchable Knowledge doc"
            disabled={isAnswered}
            onClick={() => answerSnap('memory')}
          >
            Knowledge
          </Button>
          <Button
            variant="accent"
            icon={<BotAvatar size={14} />}
            title="Send the text to Ombrel in Chat"
            disabled={isAnswered}
            onClick={() => answerSnap('ask')}
          >
            Ask Ombrel
          </Button>
        </div>
      </article>
    </div>
  )
}
