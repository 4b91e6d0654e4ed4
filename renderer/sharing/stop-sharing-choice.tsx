import { useEffect } from 'react'
import type { ShareTarget } from '../../src/shared/contract/sharing.ts'
import { counted } from '../../src/shared/counts.ts'
import { sourceKeyOf } from '../../src/shared/knowledge/share-target.ts'
import { CheckBox } from '../ui/fields/check-box.tsx'
import { lookUpShares, useStopSharing } from './stop-sharing.ts'

/** A checkbox in the question before a deletion: "Stop sharing it too". Shows nothing unless other people have the target. */
export function StopSharingChoice({ target, disabled }: { target: ShareTarget; disabled: boolean }) {
  const { shares, isWanted } = useStopSharing()
  const sourceKey = sourceKeyOf(target)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key identifies the target
  useEffect(() => lookUpShares(target), [sourceKey])
  if (shares.length === 0) return null
  const people = new Set(shares.flatMap(({ recipients }) => recipients))
  return (
    <CheckBox
      checked={isWanted}
      disabled={disabled}
      onChange={(isOn) => useStopSharing.setState({ isWanted: isOn })}
    >
      Stop sharing it too: {counted(people.size, 'person has', 'people have')} it
      {shares.some(({ notesEmail }) => notesEmail) && (
        <span className="block text-muted">The emails that they got stay with them.</span>
      )}
    </CheckBox>
  )
}
