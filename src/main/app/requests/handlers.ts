import type { AskingPage } from '../../../platform/desktop.ts'
import type { Channel, Requests } from '../../../shared/contract/requests.ts'

type Answer<C extends Channel> = ReturnType<Requests[C]> | Promise<Awaited<ReturnType<Requests[C]>>>

/** The handler of a request that has to know which page has sent it. */
export interface PageHandler<C extends Channel> {
  forPage(page: AskingPage, ...args: unknown[]): Answer<C>
}

/**
 * The handler of a request. What a page sends is unknown until it is checked, so handlers read it with the functions of
 * `shared/untrusted.ts`.
 */
export type Handler<C extends Channel> = ((...args: unknown[]) => Answer<C>) | PageHandler<C>

/** The handlers of one family of requests. The type-checker reports every request that has none. */
export type HandlersOf<Family> = { [C in keyof Family & Channel]: Handler<C> }
