import type { WriteResult } from '../../src/shared/contract/tools.ts'
import { friendlyError } from '../app/error-text.ts'

/** Returns why a credential in the vault could not be changed, or null when it was. */
export async function refusalOf(request: Promise<WriteResult>, fallback: string): Promise<string | null> {
  try {
    const answer = await request
    return answer.ok ? null : answer.error || fallback
  } catch (error) {
    return friendlyError(error, fallback)
  }
}
