// Moving bars that show that Ombrel is listening. They jump when new words are recognized, and calm down in between.

import { useEffect, useRef, useState } from 'react'
import { wantsLessMotion } from '../ui/behaviour/less-motion.ts'

const BAR_COUNT = 14
const STEP_MS = 110
const RESTING = Array<number>(BAR_COUNT).fill(0.25)

export function Waveform({ live, text }: { live: boolean; text: string }) {
  const [levels, setLevels] = useState(RESTING)
  const energy = useRef(0.5)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text means that somebody has spoken
  useEffect(() => {
    energy.current = 1
  }, [text])

  useEffect(() => {
    if (!live || wantsLessMotion()) return
    const timer = setInterval(() => {
      energy.current = Math.max(0.3, energy.current * 0.93)
      setLevels((before) =>
        before.map((level) => 0.4 * level + 0.6 * (0.12 + Math.random() * energy.current)),
      )
    }, STEP_MS)
    return () => clearInterval(timer)
  }, [live])

  return (
    <span aria-hidden className="flex h-7 items-center justify-center gap-[2.5px]">
      {levels.map((level, bar) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: the bars never change their order
          key={bar}
          className="w-[3px] rounded-full bg-current transition-[height] duration-100"
          style={{ height: Math.round(4 + 18 * level) }}
        />
      ))}
    </span>
  )
}
