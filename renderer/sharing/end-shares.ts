// What is deleted can still be shared. Whoever deletes it is asked for both.

import { create } from 'zustand'
import type { ShareRecord, ShareTarget } from '../../src/shared/contract/sharing.ts'
import { sourceKeyOf } from '../../src/shared/knowledge/share-target.ts'
import { ombrel } from '../ombrel.ts'

interface Ending {
  /** What somebody is asked about. */
  sourceKey: string | null
  /** None when nobody has it. A meeting's Knowledge page goes with it, and can be shared too. */
  shares: ShareRecord[]
  isWanted: boolean
}

const NOTHING_ASKED: Ending = { sourceKey: null, shares: [], isWanted: true }

export const useEnding = create<Ending>(() => NOTHING_ASKED)

let lookUp: Promise<void> = Promise.resolve()

export function lookUpShare(target: ShareTarget): void {
  const sourceKey = sourceKeyOf(target)
  useEnding.setState({ ...NOTHING_ASKED, sourceKey })
  lookUp = ombrel.share.goneWith(target).then(
    (shares) => {
      if (useEnding.getState().sourceKey === sourceKey) useEnding.setState({ shares })
    },
    () => {},
  )
}

/** Ends the share if that was wanted. When it can't be ended, what is shared should stay. */
export async function endShareOf(target: ShareTarget): Promise<void> {
  await lookUp
  const { sourceKey, shares, isWanted } = useEnding.getState()
  if (sourceKey !== sourceKeyOf(target) || !isWanted) return
  for (const { id } of shares) await ombrel.share.revoke(id)
  useEnding.setState({ shares: [] })
}
