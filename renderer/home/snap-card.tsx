/*
 * Draws the card that starts a screen snap, by button or by the global keys shown next to it. The
 * button is disabled from the click until the core's promise settles, so a second click can't
 * start another snap in the meantime.
 */
import { SquareDashedMousePointer } from 'lucide-react'
import { useState } from 'react'
import { SNAP_KEYS } from '../../src/shared/global-keys.ts'
import { GlobalKeyCap } from '../app/global-keys.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { useLanguage } from '../ui/language.ts'
import { ActionCard } from './action-card.tsx'

const TEXTS = {
  en: {
    title: 'Snap',
    heading: 'Capture anything',
    line: 'Grab part of your screen — copy it, save it to Knowledge, or ask Ombrel about it.',
    snap: 'Take a snap',
  },
  zh: {
    title: '截图',
    heading: '截下任何内容',
    line: '截取屏幕的一部分——复制、存进知识库，或者问问 Ombrel。',
    snap: '截图',
  },
}

export function SnapCard() {
  const texts = TEXTS[useLanguage()]
  const [isSnapping, setSnapping] = useState(false)

  function snap() {
    setSnapping(true)
    // Passed for both outcomes below: after a failure the button must work again too, and the
    // rejection counts as handled. The card shows no message about it.
    const settled = () => setSnapping(false)
    ombrel.snap.start().then(settled, settled)
  }

  return (
    // With two columns, this third card has the second row to itself and fills it.
    <ActionCard
      title={texts.title}
      icon={SquareDashedMousePointer}
      className="@xl:last:odd:col-span-2 @4xl:last:odd:col-span-1"
    >
      <p className="text-lg font-medium text-ink">{texts.heading}</p>
      <p className="mt-0.5 text-muted">{texts.line}</p>
      <div className="mt-auto flex items-center gap-2 pt-4">
        <Button disabled={isSnapping} onClick={snap}>
          {texts.snap}
        </Button>
        <GlobalKeyCap keys={SNAP_KEYS} />
      </div>
    </ActionCard>
  )
}
