/**
 * Declares the request that writes text to the clipboard, without a result.
 */
export interface ClipboardRequests {
  'clipboard:write': (text: string) => void
}
