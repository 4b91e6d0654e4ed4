import { X } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '../../ui/button.tsx'
import { IconButton } from '../../ui/icon-button.tsx'
import { LinkButton } from '../../ui/link-button.tsx'
import { useLive } from '../recording.ts'
import { allowScreen, dismissOffer, readWindowInFront, useScreenText } from './screen-text.ts'
import { hintOf, type ScreenHint, WHY_AND_WHERE } from './screen-words.ts'

/** A line above the transcript with a hint about the reading of the shared screen, or with a question about it. */
export function ScreenHints() {
  const state = useScreenText()
  const heard = useLive(({ live }) => live?.segments.length ?? 0)
  const hint = hintOf(state, heard)
  return <div role="status">{hint && <Hint hint={hint} />}</div>
}

function Hint({ hint }: { hint: ScreenHint }): ReactNode {
  switch (hint.kind) {
    case 'offer':
      return (
        <div className="flex items-center gap-2 border-b border-line bg-accent/10 py-1.5 pr-1.5 pl-3.5 text-sm text-accent">
          <p className="min-w-0 flex-1 text-pretty">{hint.text}</p>
          <Button
            size="sm"
            variant="accent"
            title="Opens System Settings → Screen & System Audio Recording. Turn on Ombrel there; reading starts by itself."
            onClick={allowScreen}
          >
            Allow
          </Button>
          <IconButton
            label="Not now"
            title="Not this meeting"
            size="sm"
            icon={<X size={14} />}
            onClick={dismissOffer}
          />
        </div>
      )
    case 'permission':
      return (
        <Line>
          Reading the screen needs Screen Recording for Ombrel.{' '}
          <LinkButton title="Reading starts by itself once it is allowed there." onClick={allowScreen}>
            Open System Settings
          </LinkButton>
        </Line>
      )
    case 'front':
      return (
        <Line>
          No meeting window on screen.{' '}
          <LinkButton
            title="This meeting only: read whatever window is in front (a presented deck, an app Ombrel doesn't recognise). Never Ombrel, mail, chat or password managers."
            onClick={readWindowInFront}
          >
            Read the window in front instead
          </LinkButton>
        </Line>
      )
    case 'error':
      return <Line>{hint.text}</Line>
    default:
      return <Line title={WHY_AND_WHERE}>{hint.text}</Line>
  }
}

function Line({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <p title={title} className="border-b border-line px-3.5 py-1.5 text-sm text-pretty text-muted">
      {children}
    </p>
  )
}
