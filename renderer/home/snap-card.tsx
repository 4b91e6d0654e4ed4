import { SquareDashedMousePointer } from 'lucide-react'
import { useState } from 'react'
import { SNAP_KEYS } from '../../src/shared/global-keys.ts'
import { GlobalKeyCap } from '../app/global-key-cap.tsx'
import { ombrel } from '../ombrel.ts'
import { Button } from '../ui/button.tsx'
import { ActionCard } from './action-card.tsx'

export function SnapCard() {
  const [isSnapping, setSnapping] = useState(false)

  function snap() {
    setSnapping(true)
    const settled = () => setSnapping(false)
    ombrel.snap.start().then(settled, settled)
  }

  return (
    // With two columns, this third card has the second row to itself and fills it.
    <ActionCard
      title="Snap"
      icon={SquareDashedMousePointer}
      className="@xl:last:odd:col-span-2 @4xl:last:odd:col-span-1"
    >
      <p className="text-lg font-medium text-ink">Capture anything</p>
      <p className="mt-0.5 text-muted">
        Grab part of your screen — copy it, save it to Knowledge, or ask Ombrel about it.
      </p>
      <div className="mt-auto flex items-center gap-2 pt-4">
        <Button disabled={isSnapping} onClick={snap}>
          Take a snap
        </Button>
        <GlobalKeyCap keys={SNAP_KEYS} />
      </div>
    </ActionCard>
  )
}
