// Other people can still have a page or a meeting that the user deletes. The question before the deletion therefore also offers to
// stop sharing.

import { create } from 'zustand'
import type { ShareRecord, ShareTarget } from '../../src/shared/contract/share.ts'
import { sourceKeyOf } from '../../src/shared/knowledge/share-target.ts'
import { ombrel } from '../ombrel.ts'

interface SharesToStop {
  /** Names the page or meeting that the user is asked about. */
  sourceKey: string | null
  /** There can be several: a meeting's Knowledge page is deleted with the meeting, and may be shared too. */
  shares: ShareRecord[]
  /** The user wants to stop sharing. */
  isWanted: boolean
}

const NOTHING_ASKED: SharesToStop = { sourceKey: null, shares: [], isWanted: true }

export const useStopSharing = create<SharesToStop>(() => NOTHING_ASKED)

let lookUp: Promise<void> = Promise.resolve()

export function lookUpShares(target: ShareTarget): void {
  const sourceKey = sourceKeyOf(target)
  useStopSharing.setState({ ...NOTHING_ASKED, sourceKey })
  lookUp = ombrel.share.goneWith(target).then(
    (shares) => {
      if (useStopSharing.getState().sourceKey === sourceKey) useStopSharing.setState({ shares })
    },
    () => {},
  )
}

/** Stops sharing if the user chose so. Throws when that fails; the page or meeting should not be deleted then. */
export async function stopSharingIfWanted(target: ShareTarget): Promise<void> {
  await lookUp
  const { sourceKey, shares, isWanted } = useStopSharing.getState()
  if (sourceKey !== sourceKeyOf(target) || !isWanted) return
  for (const { id } of shares) await ombrel.share.revoke(id)
  useStopSharing.setState({ shares: [] })
}
