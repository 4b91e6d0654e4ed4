import { tryOrLog } from '../foundation/try-or-log.ts'

/** Does something that follows from an answer, such as storing what it taught. The user has the answer all the same. */
export const quietly = <Result>(step: () => Result) =>
  tryOrLog('[turns] not all that follows from an answer was noted', step)
