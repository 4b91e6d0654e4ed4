// The screenshot that the user has just taken, until they choose what to do with it. Only the first choice counts, even after a
// double click.

import { create } from 'zustand'
import type { SnapAction, SnapPreview } from '../../src/shared/contract/snap.ts'
import { followState } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'

interface Snap {
  preview: SnapPreview | null
  isAnswered: boolean
}

export const useSnap = create<Snap>()(() => ({ preview: null, isAnswered: false }))

/** Shows each new screenshot. Returns a function that stops this. */
export function followSnaps(): () => void {
  const show = (preview: SnapPreview | null) => useSnap.setState({ preview, isAnswered: false })
  return followState(ombrel.snap.info, ombrel.snap.onShow, show)
}

export function answerSnap(action: SnapAction): void {
  const { preview, isAnswered } = useSnap.getState()
  if (!preview || isAnswered) return
  useSnap.setState({ isAnswered: true })
  // The core reports the result by itself.
  ombrel.snap.action(action).catch(() => {})
}
