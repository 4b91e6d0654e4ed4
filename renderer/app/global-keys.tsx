// Shortcuts of Ombrel that work in every application. Another application may have taken their keys; then no screen mentions
// them.

import { useEffect } from 'react'
import { create } from 'zustand'
import { ombrel } from '../ombrel.ts'
import { KeyCap } from '../ui/key-cap.tsx'
import { shortcutHint } from '../ui/shortcut.ts'

const useHeldByOthers = create<{ keys: string[] }>(() => ({ keys: [] }))

let question: Promise<string[] | null> | undefined

/**
 * Each screen that mentions shortcuts asks again, since they can be changed in the settings. Several places of one screen share
 * one question.
 */
async function askWhichAreTaken(): Promise<void> {
  question ??= ombrel.shortcuts
    .heldByOthers()
    .catch(() => null)
    .finally(() => {
      question = undefined
    })
  const keys = await question
  if (keys && String(keys) !== String(useHeldByOthers.getState().keys)) useHeldByOthers.setState({ keys })
}

export function useKeysHeldByOthers(): string[] {
  useEffect(() => void askWhichAreTaken(), [])
  return useHeldByOthers(({ keys }) => keys)
}

export function useKeysWork(keys: string): boolean {
  return !useKeysHeldByOthers().includes(keys)
}

/** Shows a shortcut that works in every application, unless another application has taken its keys. */
export function GlobalKeyCap({ keys }: { keys: string }) {
  return useKeysWork(keys) && <KeyCap>{shortcutHint(keys)}</KeyCap>
}
