// The screenshot that waits for an answer. It gets one answer only, however often somebody presses.

import { create } from 'zustand'
import type { SnapAction, SnapPreview } from '../../src/shared/contract/knowledge.ts'
import { followState } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'

interface Snap {
  preview: SnapPreview | null
  isAnswered: boolean
}

export const useSnap = create<Snap>()(() => ({ preview: null, isAnswered: false }))

/** Answers the function that ends it. */
export function followSnaps(): () => void {
  const show = (preview: SnapPreview | null) => useSnap.setState({ preview, isAnswered: false })
  return followState(ombrel.snap.info, ombrel.snap.onShow, show)
}

export function answerSnap(action: SnapAction): void {
  const { preview, isAnswered } = useSnap.getState()
  if (!preview || isAnswered) return
  useSnap.setState({ isAnswered: true })
  // The core tells by itself what became of it.
  ombrel.snap.action(action).catch(() => {})
}
