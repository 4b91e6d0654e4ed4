// The library that speaks the Model Context Protocol. It takes long to load, so it is only loaded when the first server
// is needed: its parts that this file brings together are one file of the build.

import { errMsg } from '../../shared/text.ts'
import type * as Library from './protocol-parts.ts'

let library: typeof Library | undefined

export async function loadLibrary(): Promise<typeof Library> {
  library ??= await import('./protocol-parts.ts')
  return library
}

/** What the library's errors say in numbers and words. Before it is loaded, none of its errors can exist. */
export interface ErrorFacts {
  /** The status of an HTTP answer; -1 if the answer had an unexpected type. */
  status?: number
  /** The code of an error that the server has sent, or that stands for its silence. */
  protocolCode?: number
  isUnauthorized?: boolean
  isOAuth?: boolean
}

export function factsOf(error: unknown): ErrorFacts {
  if (!library) return {}
  const { StreamableHTTPError, SseError, McpError, UnauthorizedError, OAuthError } = library
  if (error instanceof StreamableHTTPError || error instanceof SseError) return { status: error.code }
  if (error instanceof McpError) return { protocolCode: error.code }
  if (error instanceof UnauthorizedError) return { isUnauthorized: true }
  // The older transport puts the status only into words.
  const [, status] = /^Error POSTing to endpoint \(HTTP (\d+)\)/.exec(errMsg(error)) ?? []
  return status ? { status: Number(status) } : { isOAuth: error instanceof OAuthError }
}

/** To be called only once the library is loaded. */
export function httpError(status: number): Error {
  return new library!.StreamableHTTPError(status, 'refused')
}

// The codes of the protocol that callers tell apart.
export const REQUEST_TIMED_OUT = -32001
export const CONNECTION_CLOSED = -32000
export const METHOD_NOT_FOUND = -32601
export const INVALID_PARAMETERS = -32602
