// The keys that Ombrel hears in every application. Where another one holds them, nobody is told to press them.

import { useEffect } from 'react'
import { create } from 'zustand'
import { ombrel } from '../ombrel.ts'

/** They begin a dictation that asks the chat. */
export const ASK_KEYS = 'Control+Space'

const useHeldByOthers = create<{ keys: string[] }>(() => ({ keys: [] }))

let question: Promise<string[] | null> | undefined

/** Each screen that names keys asks anew, once for all of its places: the settings may have changed them. */
async function look(): Promise<void> {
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
  useEffect(() => void look(), [])
  return useHeldByOthers(({ keys }) => keys)
}

export function useKeysWork(keys: string): boolean {
  return !useKeysHeldByOthers().includes(keys)
}
