import { useEffect, useState } from 'react'
import type { DailyMood } from '../../src/shared/contract/bot-avatar.ts'
import { inOrder } from '../app/late-answers.ts'
import { ombrel } from '../ombrel.ts'

/** Shown at once when the user comes back to the chat. */
let lastKnown: DailyMood | null = null
const begin = inOrder()

/** How Ombrel feels today. Asked again when the user comes back to the window, since another day may have begun. */
export function useMood(): DailyMood | null {
  const [mood, setMood] = useState(lastKnown)
  useEffect(() => {
    const ask = () => {
      const isInOrder = begin()
      ombrel.bot.mood().then(
        (answer) => {
          if (!isInOrder()) return
          lastKnown = answer
          setMood(answer)
        },
        () => {},
      )
    }
    ask()
    window.addEventListener('focus', ask)
    return () => window.removeEventListener('focus', ask)
  }, [])
  return mood
}
