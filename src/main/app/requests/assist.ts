/*
 * Passes a chat from a page to the model, and opens an app by its id. When the chat fails, the
 * page gets a kind of model failure instead of the raw error.
 */
import type { AssistRequests, ChatMessage } from '../../../shared/contract/assist.ts'
import { modelError } from '../../../shared/model-failure.ts'
import { errMsg } from '../../../shared/text.ts'
import { flag, list, record, text } from '../../../shared/untrusted.ts'
import { openApp } from '../../ai-apps/open-app.ts'
import { ModelRefusal, modelFailure } from '../../gateway/model-failure.ts'
import { assistChat } from '../../gateway/models.ts'
import type { HandlersOf } from './handlers.ts'

export const assistHandlers: HandlersOf<AssistRequests> = {
  'assist:chat': async (messages, options) => {
    try {
      return await assistChat(list(messages) as ChatMessage[], { fast: flag(record(options).fast) })
    } catch (error) {
      // The original message goes to the log here, because the error thrown below is built from
      // the kind of failure alone.
      console.warn('[assist] no answer:', errMsg(error))
      // A refusal for length is told apart first; `modelFailure` sorts the other errors.
      const isTooLong = error instanceof ModelRefusal && error.isTooLong
      throw modelError(isTooLong ? 'too_long' : modelFailure(error))
    }
  },
  'assist:openAgent': (id) => openApp(text(id)),
}
