import { useEffect, useRef, useState } from 'react'
import type { TeamResult } from '../../src/shared/contract/team.ts'
import { showActionToast } from '../app/toast.tsx'
import { changeTeam } from './change-team.ts'

/** Returns null when the request is refused. */
export type Run = <T>(request: Promise<TeamResult<T>>) => Promise<T | null>

/** For components that show below themselves why a request was refused. Once the component is gone, a toast shows it instead. */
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
