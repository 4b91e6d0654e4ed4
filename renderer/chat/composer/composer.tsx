// The field in which the user writes a message, with its attachments and buttons.

import { Image, Square } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { DOC_ACCEPT, DOC_FORMATS_LABEL } from '../../../src/shared/documents.ts'
import { Button } from '../../ui/button.tsx'
import { putCaret } from '../../ui/fields/put-caret.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { onImagesPasted } from '../../ui/image-files.ts'
import { cancelTurn, changeDraft, newestOwnRow, useChat } from '../chat-state.ts'
import { attachFiles } from './attach-files.ts'
import { Attachments } from './attachments.tsx'
import { sendDraft } from './send-draft.ts'

export function Composer() {
  const draft = useChat((chat) => chat.draft)
  const isRunning = useChat(({ turn }) => turn !== null)
  const box = useRef<HTMLTextAreaElement>(null)
  const hasAttachments = draft.images.length + draft.coming.length + draft.files.length > 0
  const hasText = draft.text.trim() !== ''

  const newestOwn = useChat(newestOwnRow)

  // The field gets the focus when the chat opens and after each message, also one that was sent with a button.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs again after each message
  useEffect(() => putCaret(box.current!), [newestOwn])

  function sendOnEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter' || event.shiftKey) return
    event.preventDefault()
    sendDraft()
  }

  function cancel() {
    cancelTurn()
    box.current!.focus()
  }

  return (
    <div className="rounded-xl border border-line bg-card shadow-card transition-colors focus-within:border-ink/35">
      {hasAttachments && <Attachments {...draft} />}
      <textarea
        ref={box}
        aria-label="Message"
        placeholder={
          hasAttachments
            ? 'Ask something about the attachment — a message is required to send'
            : 'Message Ombrel — Enter to send, Shift+Enter for a new line'
        }
        rows={2}
        value={draft.text}
        onChange={(event) => changeDraft({ text: event.target.value })}
        onKeyDown={sendOnEnter}
        onPaste={takePictures}
        className="field-sizing-content block max-h-60 mt-2.5 min-h-12 w-full resize-none bg-transparent px-3.5 text-read text-ink outline-none"
      />
      <div className="flex items-center gap-2 px-2 pt-1 pb-2">
        <AttachButton />
        <span className="min-w-0 flex-1 truncate text-right text-sm text-muted">
          {hasAttachments && !hasText && 'Add a message to send the attachment'}
        </span>
        {isRunning && (
          <Button icon={<Square size={11} fill="currentColor" aria-hidden />} onClick={cancel}>
            Cancel
          </Button>
        )}
        <Button variant="primary" disabled={!hasText} onClick={sendDraft}>
          Send
        </Button>
      </div>
    </div>
  )
}

const takePictures = onImagesPasted(attachFiles)

function AttachButton() {
  const picker = useRef<HTMLInputElement>(null)
  return (
    <>
      <IconButton
        label="Attach files"
        title={`Attach images or documents (${DOC_FORMATS_LABEL}) — they send together with your message.`}
        icon={<Image size={16} />}
        onClick={() => picker.current!.click()}
      />
      <input
        ref={picker}
        type="file"
        multiple
        hidden
        accept={`image/*,${DOC_ACCEPT}`}
        onChange={({ target }) => {
          void attachFiles([...target.files!])
          // Without this, choosing the same file again would do nothing.
          target.value = ''
        }}
      />
    </>
  )
}
