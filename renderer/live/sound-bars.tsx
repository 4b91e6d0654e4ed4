// Three small bars that move while the transcript is recorded: quickly when a new line has come, slowly in between.

import { useEffect, useState } from 'react'

const LIVELY_MS = 2500
const BARS = [0, 0.13, 0.26]

/** `heard` is the number of lines in the transcript. Whenever it changes, the bars move quickly for a moment. */
export function SoundBars({ heard }: { heard: number }) {
  const [active, setActive] = useState(false)

  useEffect(() => {
    if (heard === 0) return
    setActive(true)
    const timer = setTimeout(() => setActive(false), LIVELY_MS)
    return () => clearTimeout(timer)
  }, [heard])

  return (
    <span aria-hidden className="flex h-3 w-3 items-end justify-between">
      {BARS.map((delay) => (
        <span
          key={delay}
          className="w-0.5 origin-bottom animate-sway rounded-full bg-accent transition-[height] duration-300"
          style={{
            height: active ? '100%' : '70%',
            animationDuration: active ? '0.5s' : '1.4s',
            animationDelay: `${delay}s`,
          }}
        />
      ))}
    </span>
  )
}
