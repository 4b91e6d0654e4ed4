// Settings that are stored as soon as they are changed. A change shows before the core has answered; when the core
// refuses it, the setting is as it was, and a sentence says so.

import { useEffect } from 'react'
import { create } from 'zustand'
import type { Texts } from '../../src/shared/interface-language.ts'
import { languageNow } from './interface-language.ts'
import { inOrder } from './late-answers.ts'
import { showActionToast } from './toast.tsx'

/** They could not be read, or a moment ago a change of them could not be stored. */
export type SavedProblem = 'unread' | 'refused'

export const PROBLEMS: Texts<Record<SavedProblem, string>> = {
  en: {
    unread: "Couldn't load settings.",
    refused: "Couldn't save that change — it was reverted. Try again.",
  },
  zh: { unread: '没能读取设置。', refused: '没能保存，已恢复原样。请再试一次。' },
}
/** For a text, which nobody has to type again. */
export const TEXT_NOT_SAVED = {
  en: "Couldn't save this. Your text is still here — leave the field again to retry.",
  zh: '没能保存，文字还在这里。再离开一次输入框就会重试。',
}
const TRY_AGAIN = { en: 'Try again', zh: '重试' }

const REFUSAL_MS = 5000

interface Known<Settings> {
  /** As they are shown; null until they were first read. */
  settings: Settings | null
  problem: SavedProblem | null
}

interface Source<Settings> {
  load: () => Promise<Settings>
  /** Stores the changed fields, and answers what counts now. */
  save: (changes: Partial<Settings>) => Promise<Settings>
  /** They are kept elsewhere, and asked for only when somebody looks. */
  isFar?: boolean
}

export function createSaved<Settings extends object>({ load, save, isFar }: Source<Settings>) {
  const use = create<Known<Settings>>(() => ({ settings: null, problem: null }))

  let stored: Settings | null = null
  /** What the core has yet to answer, oldest first. */
  let waiting: Partial<Settings>[] = []
  let allStored: Promise<unknown> = Promise.resolve()
  const begin = inOrder()
  let viewers = 0
  let refusal: ReturnType<typeof setTimeout> | undefined

  const show = () => use.setState({ settings: stored && Object.assign({}, stored, ...waiting) })

  async function read(): Promise<void> {
    // A question can overtake the change before it, and would be answered with what was.
    await allStored
    const isNews = begin()
    const answer = await load().catch(() => null)
    if (answer) take(isNews(), answer)
    else if (!stored && viewers > 0) use.setState({ problem: 'unread' })
  }

  function take(isNews: boolean, answer: Settings) {
    if (isNews) stored = answer
    if (use.getState().problem === 'unread') use.setState({ problem: null })
    show()
  }

  /** Answers whether it was stored. Who asks says so, unless they have gone meanwhile. */
  async function store(changes: Partial<Settings>): Promise<boolean> {
    if (!stored) return false
    const isNews = begin()
    waiting.push(changes)
    show()
    const answering = save(changes).catch(() => null)
    allStored = Promise.all([allStored, answering])
    const answer = await answering
    waiting = waiting.filter((other) => other !== changes)
    if (answer) take(isNews(), answer)
    else show()
    if (!answer && viewers === 0) tellLater(changes)
    return answer !== null
  }

  function tellLater(changes: Partial<Settings>) {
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

  // Ahead of the first screen that shows them.
  if (!isFar) void read()
  return { use, read, follow, change, store }
}

/** Whoever shows the settings reads them anew. */
export function useSaved<Settings extends object>({
  use,
  follow,
  change,
  store,
}: ReturnType<typeof createSaved<Settings>>) {
  useEffect(follow, [follow])
  return { ...use(), change, store }
}
