// What is deleted can still be shared, and no screen could end that any more: whoever deletes it is asked for both.

import { create } from 'zustand'
import type { ShareRecord, ShareTarget } from '../../src/shared/contract/sharing.ts'
import { sourceKeyOf } from '../../src/shared/share-target.ts'
import { ombrel } from '../ombrel.ts'

interface Ending {
  /** What somebody is asked about. */
  sourceKey: string | null
  /** null when nobody has it. */
  share: ShareRecord | null
  isWanted: boolean
}

const NOTHING_ASKED: Ending = { sourceKey: null, share: null, isWanted: true }

export const useEnding = create<Ending>(() => NOTHING_ASKED)

let lookUp: Promise<void> = Promise.resolve()

export function lookUpShare(target: ShareTarget): void {
  const sourceKey = sourceKeyOf(target)
  useEnding.setState({ ...NOTHING_ASKED, sourceKey })
  lookUp = ombrel.share.status(sourceKey).then(
    (share) => {
      const isShared = share !== null && share.recipients.length > 0
      if (isShared && useEnding.getState().sourceKey === sourceKey) useEnding.setState({ share })
    },
    () => {},
  )
}

/** Ends the share if that was wanted. When it can't be ended, what is shared should stay. */
export async function endShareOf(target: ShareTarget): Promise<void> {
  await lookUp
  const { sourceKey, share, isWanted } = useEnding.getState()
  if (sourceKey !== sourceKeyOf(target) || !share || !isWanted) return
  await ombrel.share.revoke(share.id)
  useEnding.setState({ share: null })
}
