// Why a language model gave no answer. What the gateway says about it is read here alone.

import type { ModelFailure } from '../../shared/model-failure.ts'
import { SERVICE_STATES } from '../../shared/service-state.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { isNetworkError } from './online.ts'

const STATUSES: Record<number, ModelFailure> = { 401: 'auth', 402: 'payment', 403: 'auth', 429: 'busy' }

const TOO_LONG =
  /context.?(?:length|window|size)|too many tokens|input (?:length|token)|(?:prompt|input|request|messages?|content|payload|entity) (?:is |are |was )?too (?:long|large)|reduce the length/i

/** The gateway, or the model behind it, has refused a request. */
export class ModelRefusal extends Error {
  readonly status: number
  readonly failure: ModelFailure
  /** The request is longer than the model can read. */
  readonly isTooLong: boolean
  /** The gateway has given up waiting for the model. */
  readonly isTooSlow: boolean

  constructor(call: string, status: number, said: string) {
    super(`${call} HTTP ${status}${said && `: ${said}`}`)
    const failure = STATUSES[status] ?? 'error'
    this.status = status
    // When an allowance is used up, the gateway answers with different statuses, but its message always says so.
    const hasNoAllowance = failure !== 'auth' && /quota|allowance/i.test(said)
    const isServerAway = said.includes('model_server_unavailable')
    this.failure = isServerAway ? 'server' : hasNoAllowance ? 'allowance' : failure
    this.isTooLong = status === 413 || ((status === 400 || status === 422) && TOO_LONG.test(said))
    this.isTooSlow = /timed out/i.test(said)
  }
}

export function modelFailure(error: unknown): ModelFailure {
  if (error instanceof ModelRefusal) return error.failure
  if (error instanceof ErrorForUser && error.texts === SERVICE_STATES.offline) return 'service'
  const { name, code, cause } = (error ?? {}) as NodeJS.ErrnoException & { cause?: { code?: unknown } }
  if ([code, cause?.code].some((given) => given === 'ENOSPC' || given === 'EDQUOT')) return 'disk'
  return name === 'AbortError' || isNetworkError(error) ? 'network' : 'error'
}
