// The screenshot that waits for an answer. It gets one answer only, however often somebody presses.

import { create } from 'zustand'
import type { SnapAction, SnapPreview } from '../../src/shared/contract/knowledge.ts'
import { ombrel } from '../ombrel.ts'

interface Snap {
  preview: SnapPreview | null
  isAnswered: boolean
}

export const useSnap = create<Snap>()(() => ({ preview: null, isAnswered: false }))

/** Answers the function that ends it. */
export function followSnaps(): () => void {
  let isPushed = false
  const show = (preview: SnapPreview | null) => useSnap.setState({ preview, isAnswered: false })
  // The first snap may have been pushed before anybody listened.
  ombrel.snap.info().then(
    (preview) => isPushed || show(preview),
    () => {},
  )
  return ombrel.snap.onShow((preview) => {
    isPushed = true
    show(preview)
  })
}

export function answerSnap(action: SnapAction): void {
  const { preview, isAnswered } = useSnap.getState()
  if (!preview || isAnswered) return
  useSnap.setState({ isAnswered: true })
  // The core tells by itself what became of it.
  ombrel.snap.action(action).catch(() => {})
}
