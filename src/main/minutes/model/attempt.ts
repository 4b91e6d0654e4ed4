import { errMsg } from '../../../shared/text.ts'

/** For steps of which none keeps another from its work. */
export function attempt(step: () => void): void {
  try {
    step()
  } catch (error) {
    console.warn('[finalize] not everything was filed:', errMsg(error))
  }
}
