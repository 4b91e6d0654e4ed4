import { useEffect, useRef, useState } from 'react'
import type { TeamResult } from '../../src/shared/contract/settings.ts'
import { showActionToast } from '../app/toast.tsx'
import { changeTeam } from './change-team.ts'

/** Answers null when it was refused. */
export type Run = <T>(request: Promise<TeamResult<T>>) => Promise<T | null>

/** For what shows a refusal beneath itself, until the next try; once it has gone, a toast tells. */
export function useRefusal(): [refusal: string | null, run: Run] {
  const [refusal, setRefusal] = useState<string | null>(null)
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])

  async function run<T>(request: Promise<TeamResult<T>>): Promise<T | null> {
    setRefusal(null)
    const answer = await changeTeam(request)
    if (answer.ok) return answer.value
    if (isShown.current) setRefusal(answer.error)
    else showActionToast(answer.error, 'error')
    return null
  }
  return [refusal, run]
}
