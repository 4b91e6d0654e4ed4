// Settings that are stored as soon as the user changes them. A change shows before the core has answered; when the core refuses
// it, the old value comes back and the user is told.

import { useEffect } from 'react'
import { create } from 'zustand'
import type { Texts } from '../../src/shared/interface-language.ts'
import { languageNow } from '../ui/language.ts'
import { inOrder } from './late-answers.ts'
import { showActionToast } from './toast.tsx'

/** The settings could not be read, or the last change could not be stored. */
export type SavedProblem = 'unread' | 'refused'

export const PROBLEMS: Texts<Record<SavedProblem, string>> = {
  en: {
    unread: "Couldn't load settings.",
    refused: "Couldn't save that change — it was reverted. Try again.",
  },
  zh: { unread: '没能读取设置。', refused: '没能保存，已恢复原样。请再试一次。' },
}
/** A text that can't be stored stays in its field, so it needs another message than a switch that goes back. */
export const TEXT_NOT_SAVED = {
  en: "Couldn't save this. Your text is still here — leave the field again to retry.",
  zh: '没能保存，文字还在这里。再离开一次输入框就会重试。',
}
const TRY_AGAIN = { en: 'Try again', zh: '重试' }

const REFUSAL_MS = 5000

interface Known<Settings> {
  /** The settings with all changes, stored or not. Null until they were first read. */
  settings: Settings | null
  problem: SavedProblem | null
}

interface Source<Settings> {
  load: () => Promise<Settings>
  /** Stores the changed fields and returns all settings as they are now. */
  save: (changes: Partial<Settings>) => Promise<Settings>
  /** The settings are read only when a screen shows them, because they come from a server. */
  isRemote?: boolean
}

export function createSavedSettings<Settings extends object>({ load, save, isRemote }: Source<Settings>) {
  const use = create<Known<Settings>>(() => ({ settings: null, problem: null }))

  let stored: Settings | null = null
  /** Changes that the core has not answered yet, oldest first. */
  let waiting: Partial<Settings>[] = []
  let allStored: Promise<unknown> = Promise.resolve()
  const begin = inOrder()
  let viewers = 0
  let refusal: ReturnType<typeof setTimeout> | undefined

  const show = () => use.setState({ settings: stored && Object.assign({}, stored, ...waiting) })

  async function read(): Promise<void> {
    // Requests can overtake each other. Asked for now, the settings might come without a change that was sent just before.
    await allStored
    const isInOrder = begin()
    const answer = await load().catch(() => null)
    if (answer) take(isInOrder(), answer)
    else if (!stored && viewers > 0) use.setState({ problem: 'unread' })
  }

  function take(isInOrder: boolean, answer: Settings) {
    if (isInOrder) stored = answer
    if (use.getState().problem === 'unread') use.setState({ problem: null })
    show()
  }

  /** Returns whether the core has stored the changes. If not, the screen tells the user, or a toast if the screen is closed. */
  async function store(changes: Partial<Settings>): Promise<boolean> {
    if (!stored) return false
    const isInOrder = begin()
    waiting.push(changes)
    show()
    const answering = save(changes).catch(() => null)
    allStored = Promise.all([allStored, answering])
    const answer = await answering
    waiting = waiting.filter((other) => other !== changes)
    if (answer) take(isInOrder(), answer)
    else show()
    if (!answer && viewers === 0) tellInToast(changes)
    return answer !== null
  }

  function tellInToast(changes: Partial<Settings>) {
    const language = languageNow()
    showActionToast(PROBLEMS[language].refused, 'error', {
      label: TRY_AGAIN[language],
      run: () => void store(changes),
    })
  }

  async function change(changes: Partial<Settings>): Promise<void> {
    if (!stored) return
    use.setState({ problem: null })
    if ((await store(changes)) || viewers === 0) return
    use.setState({ problem: 'refused' })
    clearTimeout(refusal)
    refusal = setTimeout(() => use.setState({ problem: null }), REFUSAL_MS)
  }

  function follow() {
    viewers += 1
    void read()
    return () => {
      viewers -= 1
    }
  }

  // Reads the settings before a screen needs them.
  if (!isRemote) void read()
  return { use, read, follow, change, store }
}

/** Returns the settings for a screen, and reads them again whenever the screen opens. */
export function useSavedSettings<Settings extends object>({
  use,
  follow,
  change,
  store,
}: ReturnType<typeof createSavedSettings<Settings>>) {
  useEffect(follow, [follow])
  return { ...use(), change, store }
}
