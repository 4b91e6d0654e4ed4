import { errMsg } from '../../shared/text.ts'

/**
 * Does something that the rest can do without. If it fails, `failure` is logged with the reason, and the result is
 * null. The result of a step that takes a while has to be awaited.
 */
export function tryOrLog<Result>(failure: string, step: () => Result): Result | null {
  const log = (error: unknown) => {
    console.warn(`${failure}: ${errMsg(error)}`)
    return null
  }
  try {
    const result = step()
    return result instanceof Promise ? (result.catch(log) as Result) : result
  } catch (error) {
    return log(error)
  }
}
