/*
 * Draws the Chat screen and connects it to the store that outlives it. While the screen is
 * mounted, it tells the core that the chat is visible, announces saved memories and sends messages
 * that other screens have left. The middle shows the thread as soon as there is a row, and
 * otherwise a welcome, a placeholder or a retry, depending on the history. Each part selects just
 * the piece of state it needs, so that it isn't drawn again with every change of the conversation.
 */
import { Trash2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { type Texts, textIn } from '../../src/shared/interface-language.ts'
import { languageOfText } from '../../src/shared/words/language-of-text.ts'
import { useHasTeam } from '../app/assistant-settings.ts'
import { useApp } from '../app/store.ts'
import { showActionToast } from '../app/toast.tsx'
import { BotAvatar } from '../avatar/bot-avatar.tsx'
import { SetupPlace } from '../google/setup-place.tsx'
import { ombrel } from '../ombrel.ts'
import { useFileDrop } from '../ui/behaviour/use-file-drop.ts'
import { Button } from '../ui/button.tsx'
import { IconButton } from '../ui/icon-button.tsx'
import { useLanguage } from '../ui/language.ts'
import { ListPlaceholder } from '../ui/list-placeholder.tsx'
import { ConfirmPopover } from '../ui/overlays/confirm-popover.tsx'
import { Lightbox } from '../ui/overlays/lightbox.tsx'
import { chatLanguage, clearChat, loadHistory, openChat, useChat } from './chat-state.ts'
import { attachFiles } from './composer/attach-files.ts'
import { Composer } from './composer/composer.tsx'
import { send } from './composer/send-draft.ts'
import { Thread } from './conversation/thread.tsx'
import { useMood } from './daily-mood.ts'
import { DrawerButtons } from './drawers.tsx'
import { QuickPrompts } from './quick-prompts.tsx'
import { isOnlyInCopy, needsCard } from './runs/offered-actions.ts'
import { YourAgents } from './your-agents.tsx'

const DROP = { en: 'Drop to attach', zh: '松手即可添加' }

/** The Chat screen: the conversation with the assistant, with a field for the next message. */
export function Chat() {
  const language = useLanguage()
  // Returns no clean-up on purpose: the subscriptions stay when the user leaves, and a later visit
  // only loads the history again if that had failed.
  useEffect(openChat, [])
  useEffect(tellShown, [])
  useEffect(() => ombrel.bot.onMemorySaved(({ description }) => tellRemembered(description)), [])
  // Effects run in the order in which they are declared, so the chat is already open when the left
  // messages are sent.
  useSentFromElsewhere()
  // The hint below ignores the pointer, so that the drag still reaches the element underneath it.
  const { isOver, target } = useFileDrop((files) => void attachFiles(files))
  return (
    <div {...target} className="relative flex h-full flex-col">
      <Header />
      <Conversation />
      <Foot />
      <Lightbox />
      {isOver && (
        <div className="pointer-events-none absolute inset-2 z-20 grid place-items-center rounded-lg border-2 border-dashed border-ink/40 bg-surface/90">
          <p className="font-medium text-ink">{DROP[language]}</p>
        </div>
      )}
    </div>
  )
}

/** The core tells a user who doesn't see the chat of new messages in another way. */
function tellShown() {
  // A failure is ignored, because the chat works without this.
  const tell = (isShown: boolean) => void ombrel.win.setChatShown(isShown).catch(() => {})
  tell(true)
  // React calls this when the screen goes away, and from then on the chat counts as hidden.
  return () => tell(false)
}

/**
 * The toast follows the language of the memory, not of the interface, so that the sentence isn't
 * mixed. An empty description shows none.
 */
function tellRemembered(description: string) {
  if (description)
    showActionToast(
      textIn(languageOfText(description), { en: `Remembered: ${description}`, zh: `已记住：${description}` }),
    )
}

/** Sends the messages that another screen or window has left for the chat. */
function useSentFromElsewhere() {
  const messages = useApp((app) => app.messagesForChat)
  useEffect(() => {
    if (messages.length === 0) return
    // Cleared before sending, or the same messages would go out again the next time the screen is
    // mounted. The effect then runs once more with an empty list and stops at the check above. The
    // loop still has the old list.
    useApp.getState().clearMessagesForChat()
    for (const message of messages) void send(message)
  }, [messages])
}

const ABOUT: Texts = {
  en: 'Your personal assistant — schedules, quick answers, and your connected tools.',
  zh: '你的私人助理：安排日程、快速回答，还能用你连接的工具。',
}

function Header() {
  const language = useLanguage()
  const mood = useMood()
  const hasTeam = useHasTeam()
  return (
    <header className="@container flex items-center gap-3 border-b border-line px-6 py-3">
      <BotAvatar size={38} />
      <div className="min-w-0 flex-1">
        <h1 className="text-lg font-semibold text-ink">Ombrel</h1>
        <p className="truncate text-muted">{mood ? `${mood.mood} ${mood.note}` : ABOUT[language]}</p>
      </div>
      {hasTeam && <YourAgents />}
      <DrawerButtons />
      <ClearButton />
    </header>
  )
}

/**
 * `changes` and `copies` are appended directly to `consequence`, so the English ones begin with a
 * space. Chinese needs none between sentences.
 */
const CLEARING = {
  en: {
    label: 'Clear conversation',
    question: 'Clear the whole conversation?',
    consequence: 'Messages are deleted. Memories, follow-ups and pages are kept.',
    changes: ' What teammates have changed in your folders can no longer be undone.',
    copies: ' What teammates have made in a copy is lost unless you have adopted it.',
    clear: 'Clear',
    done: 'Conversation cleared',
    failed: "Couldn't clear the conversation",
  },
  zh: {
    label: '清空对话',
    question: '清空整个对话？',
    consequence: '消息会删除，记忆、跟进事项和页面会保留。',
    changes: '队友在你文件夹里做的改动将无法再撤销。',
    copies: '队友在副本里做好、你还没采用的内容会丢失。',
    clear: '清空',
    done: '对话已清空',
    failed: '没能清空对话',
  },
}

function ClearButton() {
  const texts = CLEARING[useLanguage()]
  const [isOpen, setOpen] = useState(false)
  // A run with a card counts for exactly one of the two warnings, depending on whether its work is
  // only in a copy. With one run of each kind, both sentences are shown. The selectors return
  // booleans, so a new message redraws the button only if a warning changes.
  const hasChanges = useChat(({ rows }) =>
    rows.some(({ run }) => run && needsCard(run) && !isOnlyInCopy(run)),
  )
  const hasCopies = useChat(({ rows }) => rows.some(({ run }) => run && needsCard(run) && isOnlyInCopy(run)))

  async function clear() {
    // Closes the question first, so that it can't be confirmed a second time while the core is
    // still deleting.
    setOpen(false)
    try {
      // clearChat empties the rows only after the core has agreed. If that fails, the conversation
      // stays on the screen and only the toast tells of it.
      await clearChat()
      showActionToast(texts.done)
    } catch {
      showActionToast(texts.failed, 'error')
    }
  }

  return (
    <ConfirmPopover
      trigger={<IconButton label={texts.label} icon={<Trash2 size={16} />} />}
      isOpen={isOpen}
      onOpenChange={setOpen}
      question={texts.question}
      consequence={texts.consequence + (hasChanges ? texts.changes : '') + (hasCopies ? texts.copies : '')}
      confirm={
        <Button variant="danger" onClick={() => void clear()}>
          {texts.clear}
        </Button>
      }
    />
  )
}

const CONVERSATION = {
  en: {
    failed: "Couldn't load the conversation.",
    title: 'Ask Ombrel anything',
    intro:
      'Schedules and reminders, quick answers, and your connected tools — email, calendars, Notion, Slack and more. Complex work (news, research, data analysis, code) can be delegated to Claude Code, Antigravity, or Codex. Ombrel remembers what you tell it.',
  },
  zh: {
    failed: '没能读取对话。',
    title: '有什么都可以问 Ombrel',
    intro:
      '安排日程、设提醒、快速回答，还能用你连接的工具：邮件、日历、Notion、Slack 等。复杂的工作（新闻、调研、数据分析、代码）可以交给 Claude Code、Antigravity 或 Codex。你告诉它的事，它都会记住。',
  },
}

function Conversation() {
  const { failed } = CONVERSATION[useLanguage()]
  const isEmpty = useChat(({ rows }) => rows.length === 0)
  const history = useChat((chat) => chat.history)
  // Rows win over the state of the history: messages kept from the last visit, or sent while it
  // loads, are shown at once. The placeholder and its retry thus appear only in an empty chat.
  // After clearing, the history counts as loaded, so the welcome returns.
  if (!isEmpty) return <Thread />
  return (
    <div className="grid min-h-28 flex-1 place-items-center overflow-y-auto px-6 py-8">
      {history === 'loaded' ? (
        <Welcome />
      ) : (
        <ListPlaceholder hasFailed={history === 'failed'} failed={failed} onRetry={loadHistory} />
      )}
    </div>
  )
}

function Welcome() {
  const { title, intro } = CONVERSATION[useLanguage()]
  return (
    <div className="max-w-110 text-center">
      <p className="text-xl font-semibold text-ink">{title}</p>
      <p className="mt-2 text-read text-pretty text-muted">{intro}</p>
    </div>
  )
}

const MAY_ERR: Texts = {
  en: 'Ombrel is AI and can make mistakes. Check important details.',
  zh: 'Ombrel 是 AI，可能出错，重要信息请核对。',
}

function Foot() {
  // With an English interface and a newest message in Chinese, the note below is Chinese. With a
  // Chinese interface it stays Chinese, whatever the user writes.
  const language = useChat(chatLanguage)
  return (
    // In a low window, the panel of the set-up shrinks, so that some of the conversation stays visible.
    <div className="mx-auto flex min-h-0 w-full max-w-180 flex-col px-6 pb-3">
      <SetupPlace onSend={(text) => void send({ text })} />
      <QuickPrompts />
      {/* Toasts float just above this element. There they may cover the suggested prompts, but not the conversation. */}
      <div className="page-bottom">
        <Composer />
        <p className="mt-2 text-center text-xs text-faint">{MAY_ERR[language]}</p>
      </div>
    </div>
  )
}
