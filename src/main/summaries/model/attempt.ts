import { errMsg } from '../../../shared/text.ts'

/** Runs one of several independent steps. An error is only logged, so that the other steps still run. */
export function attempt(step: () => void): void {
  try {
    step()
  } catch (error) {
    console.warn('[finalize] not everything was filed:', errMsg(error))
  }
}
