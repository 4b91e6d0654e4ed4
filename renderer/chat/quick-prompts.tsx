/*
 * Draws a row of suggested messages, picked by whether a recording is running and by the language
 * of the conversation. A press sends the text of the button straight away as a message.
 */
import { isRecording } from '../app/session.ts'
import { useApp } from '../app/store.ts'
import { Button } from '../ui/button.tsx'
import { classes } from '../ui/classes.ts'
import { conversationLanguage, isBusy, useChat } from './chat-state.ts'
import { send } from './composer/send-draft.ts'

const IN_MEETING = {
  en: ['Summarize the meeting so far', 'What are the action items?', 'What did they promise?'],
  zh: ['总结一下目前的会议', '有哪些行动项？', '对方承诺了什么？'],
}
const OTHERWISE = {
  en: ['What should I follow up on?', "What's on my calendar today?", 'Set me a reminder'],
  zh: ['我有什么要跟进的？', '今天日历上有什么？', '帮我设个提醒'],
}

/**
 * Suggested messages above the text field. While the assistant works, they are only hidden, so that the conversation doesn't
 * move.
 */
export function QuickPrompts() {
  // Both sets have the same language keys, so the lookup below works with either one.
  const prompts = useApp(isRecording) ? IN_MEETING : OTHERWISE
  const language = useChat(conversationLanguage)
  // Hidden buttons take neither clicks nor the keyboard focus, so no suggestion goes out while
  // this is true.
  const busy = useChat(isBusy)
  return (
    <div className={classes('mb-1 flex flex-wrap gap-1.5', busy && 'invisible')}>
      {prompts[language].map((text) => (
        <Button key={text} size="sm" variant="quiet" onClick={() => void send({ text })}>
          {text}
        </Button>
      ))}
    </div>
  )
}
