// The field in which the user writes a message, with its attachments and buttons.

import { Image, Square } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { DOC_ACCEPT, DOC_FORMATS_LABEL } from '../../../src/shared/documents.ts'
import { followAgents, useAgents, useReadyAgents } from '../../agents/known-agents.ts'
import { useHasTeam } from '../../app/assistant-settings.ts'
import { Button } from '../../ui/button.tsx'
import { putCaret } from '../../ui/fields/put-caret.ts'
import { IconButton } from '../../ui/icon-button.tsx'
import { onImagesPasted } from '../../ui/image-files.ts'
import { useLanguage } from '../../ui/language.ts'
import { cancelTurn, changeDraft, chatLanguage, newestOwnRow, useChat } from '../chat-state.ts'
import { AgentChips, ModeSwitch } from './agent-choice.tsx'
import { attachFiles } from './attach-files.ts'
import { Attachments } from './attachments.tsx'
import { messageField } from './insert-mention.ts'
import { useMentions } from './mention-menu.tsx'
import { sendDraft } from './send-draft.ts'
import { WorkspacePicker } from './workspace-picker.tsx'

/**
 * An attachment changes the hint first, then the chance to mention an agent; the plain hint is
 * what remains.
 */
const TEXTS = {
  en: {
    hint: 'Message Ombrel — Enter to send, Shift+Enter for a new line',
    mentionHint: 'Message Ombrel — @ a teammate to hand it a task. Enter to send, Shift+Enter for a new line',
    attachmentHint: 'Ask something about the attachment — a message is required to send',
    needsMessage: 'Add a message to send the attachment',
    cancel: 'Cancel',
    send: 'Send',
  },
  zh: {
    hint: '给 Ombrel 发消息 — Enter 发送，Shift+Enter 换行',
    mentionHint: '给 Ombrel 发消息 — @ 队友把活交给它；Enter 发送，Shift+Enter 换行',
    attachmentHint: '就附件问点什么 — 写上消息才能发送',
    needsMessage: '写上消息才能发送附件',
    cancel: '取消',
    send: '发送',
  },
}
const LABEL = { en: 'Message', zh: '消息' }
/**
 * These keys move the caret without changing the text, so onChange doesn't run and the mention has
 * to be looked up on key up. ArrowUp and ArrowDown must stay out: they move through the open list,
 * and look() would reset hasMoved, so that Enter after a mere "@" would send the message instead
 * of picking the agent.
 */
const CARET_KEYS = ['ArrowLeft', 'ArrowRight', 'Home', 'End']

export function Composer() {
  const draft = useChat((chat) => chat.draft)
  const isRunning = useChat(({ turn }) => turn !== null)
  // Pictures still being converted count too, so the attachments and their hint appear before the
  // conversion ends.
  const hasAttachments = draft.images.length + draft.coming.length + draft.files.length > 0
  // Spaces and line breaks alone are no message. sendDraft makes the same check, because Enter
  // reaches it without the disabled button.
  const hasText = draft.text.trim() !== ''

  const newestOwn = useChat(newestOwnRow)
  const hasTeam = useHasTeam()
  // The list of agents can be absent, which counts as having none.
  const hasAgents = useAgents(({ agents }) => agents?.some(({ found }) => found) ?? false)
  // The list opens for agents that were found, even if they can't take work now. The hint about
  // "@" and the workspace picker below wait for a ready one.
  const mentions = useMentions(hasAgents && hasTeam)
  const mayMention = useReadyAgents().length > 0 && hasTeam
  const texts = TEXTS[useChat(chatLanguage)]
  const language = useLanguage()
  // If followAgents returns a function, React calls it when the composer goes away.
  useEffect(followAgents, [])

  // The field gets the focus when the chat opens and after each message, also one that was sent with a button.
  // biome-ignore lint/correctness/useExhaustiveDependencies: runs again after each message
  useEffect(() => putCaret(messageField.current!), [newestOwn])

  function press(event: KeyboardEvent) {
    // The open list is asked first, so that Enter picks an agent instead of sending a half-typed
    // mention.
    const isTaken = mentions.takeKey(event)
    const sends = !isTaken && event.key === 'Enter' && !event.shiftKey
    // Stops the browser from adding a line break on Enter, or from leaving the field on Tab when
    // the list has taken the key.
    if (isTaken || sends) event.preventDefault()
    if (sends) sendDraft()
  }

  function cancel() {
    cancelTurn()
    // The effect above follows the user's newest message and not the end of a turn, so the focus
    // is put back here.
    messageField.current!.focus()
  }

  return (
    <div className="relative rounded-xl border border-line bg-card shadow-card transition-colors focus-within:border-ink/35">
      {hasAttachments && <Attachments {...draft} />}
      {mentions.menu}
      <textarea
        {...mentions.fieldProps}
        ref={messageField}
        aria-label={LABEL[language]}
        placeholder={hasAttachments ? texts.attachmentHint : mayMention ? texts.mentionHint : texts.hint}
        rows={2}
        value={draft.text}
        onChange={(event) => {
          changeDraft({ text: event.target.value })
          // This can follow at once, because look() reads the text and the caret from the field
          // itself and not from the draft.
          mentions.look()
        }}
        onKeyDown={press}
        onKeyUp={({ key }) => CARET_KEYS.includes(key) && mentions.look()}
        onClick={mentions.look}
        onBlur={mentions.close}
        onPaste={(event) => {
          takePictures(event)
          // Only takes note of the text. The browser still inserts it, and onChange then brings it
          // into the draft.
          notePasted(event.clipboardData)
        }}
        onDrop={({ dataTransfer }) => notePasted(dataTransfer)}
        className="field-sizing-content block max-h-60 mt-2.5 min-h-12 w-full resize-none bg-transparent px-3.5 text-read text-ink outline-none"
      />
      {hasAgents && <AgentChips />}
      <div className="flex items-center gap-2 px-2 pt-1 pb-2">
        {hasAgents && <ModeSwitch />}
        <AttachButton />
        {mayMention && <WorkspacePicker />}
        <span className="min-w-0 flex-1 truncate text-right text-sm text-muted">
          {hasAttachments && !hasText && texts.needsMessage}
        </span>
        {isRunning && (
          <Button icon={<Square size={11} fill="currentColor" aria-hidden />} onClick={cancel}>
            {texts.cancel}
          </Button>
        )}
        <Button variant="primary" disabled={!hasText} onClick={sendDraft}>
          {texts.send}
        </Button>
      </div>
    </div>
  )
}

/**
 * Pasted pictures take the same way as chosen files, with the same limits and the same message
 * about those left out.
 */
const takePictures = onImagesPasted(attachFiles)

/** The assistant must not take a pasted mail for the user's own words. */
function notePasted(from: DataTransfer): void {
  // Empty if the clipboard or the drop holds no plain text, as with a picture alone.
  const text = from.getData('text/plain')
  // Adds to the earlier pastes, so that two pasted texts are both sent along. The draft is read
  // from the store at this moment, since this function stands outside the component.
  if (text) changeDraft({ pasted: [...useChat.getState().draft.pasted, text] })
}

const ATTACH = {
  en: {
    label: 'Attach files',
    title: `Attach images or documents (${DOC_FORMATS_LABEL}) — they send together with your message.`,
  },
  zh: { label: '添加附件', title: `添加图片或文件（${DOC_FORMATS_LABEL}），随消息一起发送。` },
}

/**
 * The visible button passes its click on to a hidden file input, which opens the system's dialog.
 * `accept` only filters what the dialog offers; attachFiles still checks number and size.
 */
function AttachButton() {
  const picker = useRef<HTMLInputElement>(null)
  return (
    <>
      <IconButton
        {...ATTACH[useChat(chatLanguage)]}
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
          // The files are copied into an array first, because clearing the value below also
          // empties the input's list while attachFiles is still at work.
          void attachFiles([...target.files!])
          // Without this, choosing the same file again would do nothing.
          target.value = ''
        }}
      />
    </>
  )
}
