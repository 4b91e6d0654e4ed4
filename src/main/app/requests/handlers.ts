import type { AskingPage } from '../../../platform/desktop.ts'
import type { AnsweredChannel, Requests } from '../../../shared/contract/requests.ts'

type Answer<C extends AnsweredChannel> = ReturnType<Requests[C]> | Promise<Awaited<ReturnType<Requests[C]>>>

/** Answers a request that must know which page asked. */
export interface PageHandler<C extends AnsweredChannel> {
  forPage(page: AskingPage, ...args: unknown[]): Answer<C>
}

/** What a page sends is unknown until it is checked: handlers read it with the functions of `shared/untrusted.ts`. */
export type Handler<C extends AnsweredChannel> = ((...args: unknown[]) => Answer<C>) | PageHandler<C>

/** The handlers of one family of the contract: the type-checker lists every request that has none. */
export type HandlersOf<Family> = { [C in keyof Family & AnsweredChannel]: Handler<C> }
