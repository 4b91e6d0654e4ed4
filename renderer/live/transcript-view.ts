// Keeps whether the live window shows the transcript, and which of its lines the user wants to see.

import { create } from 'zustand'
import { recallText, rememberText } from '../app/remembered.ts'
import { segmentIndexAt } from '../transcript/segment-times.ts'
import { useLive } from './recording.ts'

const SHOW_TRANSCRIPT = 'ombrel.live.showTranscript'
const FLASH_MS = 2500

interface TranscriptView {
  isShown: boolean
  /** The line to scroll to and to highlight. Each request sets a new object, so that the same line can be shown again. */
  wanted: { index: number } | null
}

export const useTranscriptView = create<TranscriptView>(() => ({
  isShown: recallText(SHOW_TRANSCRIPT) !== '0',
  wanted: null,
}))

export function toggleTranscript(): void {
  const isShown = !useTranscriptView.getState().isShown
  useTranscriptView.setState({ isShown })
  rememberText(SHOW_TRANSCRIPT, isShown ? '1' : '0')
}

/** Scrolls to the line that was spoken at a time such as "12:03", and highlights it for a moment. */
export function showMoment(at: string): void {
  const wanted = { index: segmentIndexAt(useLive.getState().live?.segments ?? [], at) }
  if (wanted.index < 0) return
  useTranscriptView.setState({ isShown: true, wanted })
  setTimeout(() => {
    if (useTranscriptView.getState().wanted === wanted) useTranscriptView.setState({ wanted: null })
  }, FLASH_MS)
}
