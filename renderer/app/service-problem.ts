import { serviceProblem } from '../../src/shared/service-state.ts'
import { useLanguage } from '../ui/language.ts'
import { useApp } from './store.ts'

/** Why nothing can be recorded now, in the user's language; null if the local service answers. */
export function useServiceProblem(): string | null {
  const language = useLanguage()
  return useApp((app) => serviceProblem(app.localService)?.[language] ?? null)
}
