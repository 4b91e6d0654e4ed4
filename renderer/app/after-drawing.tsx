import { type ReactNode, Suspense, useEffect, useState } from 'react'
import { whenDrawn } from './when-drawn.ts'

let isWindowDrawn = false

interface AfterDrawingProps {
  /** Shown until the code of the `children` is there. */
  fallback?: ReactNode
  children: ReactNode
}

/** Shows parts of a screen once the window has been drawn for the first time, so that loading their code doesn't delay that. */
export function AfterDrawing({ fallback, children }: AfterDrawingProps) {
  const [isDrawn, setDrawn] = useState(isWindowDrawn)
  useEffect(() => {
    if (isDrawn) return
    return whenDrawn(() => {
      isWindowDrawn = true
      setDrawn(true)
    })
  }, [isDrawn])
  return isDrawn ? <Suspense fallback={fallback}>{children}</Suspense> : fallback
}
