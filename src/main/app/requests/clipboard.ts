/*
 * Reads what a page sends as text and writes it to the system clipboard.
 */
import { desktop } from '../../../platform/desktop.ts'
import type { ClipboardRequests } from '../../../shared/contract/clipboard.ts'
import { text } from '../../../shared/untrusted.ts'
import type { HandlersOf } from './handlers.ts'

export const clipboardHandlers: HandlersOf<ClipboardRequests> = {
  'clipboard:write': (value) => desktop.clipboard.writeText(text(value)),
}
