/*
 * Offers to end the sharing along with a deletion. Showing it starts `lookUpShare`, whose answer
 * arrives in the `useEnding` store, and the tick is written to the same store, where `endShareOf`
 * reads it later.
 */
import { useEffect } from 'react'
import type { ShareTarget } from '../../src/shared/contract/sharing.ts'
import { counted } from '../../src/shared/counts.ts'
import { sourceKeyOf } from '../../src/shared/knowledge/share-target.ts'
import { CheckBox } from '../ui/fields/check-box.tsx'
import { lookUpShare, useEnding } from './end-shares.ts'

/** Stands in the question before something is deleted; shows nothing unless others have it. */
export function EndTooChoice({ target, disabled }: { target: ShareTarget; disabled: boolean }) {
  const { shares, isWanted } = useEnding()
  // The effect depends on this key and not on the object. A new but equal `target` would otherwise
  // repeat the look-up, which also sets `isWanted` back to true.
  const sourceKey = sourceKeyOf(target)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key says which target it is
  useEffect(() => lookUpShare(target), [sourceKey])
  if (shares.length === 0) return null
  const people = new Set(shares.flatMap(({ recipients }) => recipients))
  return (
    <CheckBox
      checked={isWanted}
      disabled={disabled}
      onChange={(isOn) => useEnding.setState({ isWanted: isOn })}
    >
      Stop sharing it too: {counted(people.size, 'person has', 'people have')} it
      {shares.some(({ notesEmail }) => notesEmail) && (
        <span className="block text-muted">The emails that they got stay with them.</span>
      )}
    </CheckBox>
  )
}
