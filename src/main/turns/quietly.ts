import { errMsg } from '../../shared/text.ts'

/** For what follows from an answer: the user has that, also when this can't be stored. Null when it failed. */
export function quietly<Result>(step: () => Result): Result | null {
  try {
    return step()
  } catch (error) {
    console.warn('[turns] not all that follows from an answer was noted:', errMsg(error))
    return null
  }
}
