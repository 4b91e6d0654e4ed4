import { errMsg } from '../../shared/text.ts'

/**
 * Does something that follows from an answer, such as storing what it taught. A failure is only logged, since the user
 * has the answer all the same. Returns null then.
 */
export function quietly<Result>(step: () => Result): Result | null {
  try {
    return step()
  } catch (error) {
    console.warn('[turns] not all that follows from an answer was noted:', errMsg(error))
    return null
  }
}
