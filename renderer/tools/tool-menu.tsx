// What the user can do with a connected tool: connect it again, or disconnect it, which is asked about first.

import { Check, RotateCw } from 'lucide-react'
import { useRef } from 'react'
import type { Texts } from '../../src/shared/interface-language.ts'
import { classes } from '../ui/classes.ts'
import { ConfirmQuestion } from '../ui/confirm-row.tsx'
import { useLanguage } from '../ui/language.ts'
import { Menu, MenuItem } from '../ui/overlays/menu.tsx'
import type { ToolEntry } from './catalogue.ts'
import { type Way, wayOf } from './tool-state.ts'

/**
 * The wording that depends on how a tool is connected. The last two are functions so that each
 * language can place the name where its grammar wants it.
 */
interface Words {
  reconnect: string
  disconnect: string
  question: (name: string) => string
  consequence: (name: string) => string
}

/**
 * The `Record` over `Way` makes the type check fail if a new way of connecting is added without
 * its words.
 */
const WORDS: Texts<Record<Way, Words>> = {
  en: {
    key: {
      reconnect: 'Replace key',
      disconnect: 'Disconnect…',
      question: (name) => `Disconnect ${name}?`,
      consequence: (name) =>
        `Ombrel forgets the key. The key itself keeps working until you delete it in ${name}.`,
    },
    browser: {
      reconnect: 'Reconnect',
      disconnect: 'Disconnect…',
      question: (name) => `Disconnect ${name}?`,
      consequence: (name) =>
        `Ombrel forgets its access. To remove it on ${name}'s side too, use its connected-apps settings.`,
    },
    google: {
      reconnect: 'Sign in to Google again',
      disconnect: 'Disconnect Google…',
      // Ignores the tool's name, because confirming ends the sign-in that all Google tools share.
      // Asking from the card of a single Google tool therefore still names Google as a whole.
      question: () => 'Disconnect Google?',
      consequence: () => 'All tools of Google share one sign-in, so all of them disconnect. Your notes stay.',
    },
  },
  zh: {
    key: {
      reconnect: '更换密钥',
      disconnect: '断开连接…',
      question: (name) => `断开 ${name}？`,
      consequence: (name) => `Ombrel 会忘掉这个密钥。密钥本身仍然有效，直到你在 ${name} 里删除它。`,
    },
    browser: {
      reconnect: '重新连接',
      disconnect: '断开连接…',
      question: (name) => `断开 ${name}？`,
      consequence: (name) =>
        `Ombrel 会放弃访问权限。要在 ${name} 那边也移除，请到它的「已连接的应用」设置里操作。`,
    },
    google: {
      reconnect: '重新登录 Google',
      disconnect: '断开 Google…',
      question: () => '断开 Google？',
      consequence: () => 'Google 的所有工具共用一次登录，所以会一起断开。你的笔记不受影响。',
    },
  },
}

/**
 * Wording that is the same for each way of connecting. `reconnect` here labels the trigger of an
 * expired connection, while the one in `WORDS` labels the menu item, such as "Replace key".
 */
const TEXTS = {
  en: {
    reconnect: 'Reconnect',
    connected: 'Connected',
    expired: 'The connection stopped working — reconnect or disconnect',
    manage: 'Manage in Settings',
    options: 'Reconnect or disconnect',
    disconnect: 'Disconnect',
    disconnecting: 'Disconnecting…',
    cancel: 'Cancel',
  },
  zh: {
    reconnect: '重新连接',
    connected: '已连接',
    expired: '连接失效了：重新连接或断开',
    manage: '在设置中管理',
    options: '重新连接或断开',
    disconnect: '断开连接',
    disconnecting: '正在断开…',
    cancel: '取消',
  },
}

interface ToolMenuProps {
  tool: ToolEntry
  isExpired: boolean
  onReconnect: () => void
  /** Opens the settings of the connection, if it has any. */
  onManage?: () => void
  /**
   * Called after the menu has closed, to open the question; the card does the disconnecting only
   * once that is confirmed.
   */
  onDisconnect: () => void
}

/**
 * The button shows the state and opens the menu. Its accessible name includes the tool's name,
 * since many cards can show the same word "Connected".
 */
export function ToolMenu({ tool, isExpired, onReconnect, onManage, onDisconnect }: ToolMenuProps) {
  const language = useLanguage()
  // `wayOf` looks at `service` before `authType`, so a tool with a service gets the Google words
  // even if its type is 'oauth2'. Without a service, 'oauth2' gives the browser words and anything
  // else the key words.
  const words = WORDS[language][wayOf(tool)]
  const texts = TEXTS[language]
  // Carries the choice of Disconnect from the item's `onSelect` to the menu's `onClosed`. A ref
  // does this without a render, and the close handler reads the current value whichever render it
  // came from.
  const isLeaving = useRef(false)

  /** The question opens only now, since the menu would take the focus from it. */
  function askWhenClosed(event: Event) {
    // After a close for another reason, such as choosing Reconnect, the event is left alone and
    // the menu handles the focus as usual.
    if (!isLeaving.current) return
    // Reset at once, because the component stays in place while the question is open. Otherwise
    // the next close, whatever its reason, would open the question again.
    isLeaving.current = false
    event.preventDefault()
    onDisconnect()
  }

  const Icon = isExpired ? RotateCw : Check
  const label = isExpired ? texts.reconnect : texts.connected
  return (
    <Menu
      onClosed={askWhenClosed}
      trigger={
        <button
          type="button"
          aria-label={`${tool.name}: ${label}`}
          title={isExpired ? texts.expired : texts.options}
          className={classes(
            'inline-flex h-6 shrink-0 items-center gap-1 rounded-md px-2 text-sm font-medium transition-colors',
            isExpired
              ? 'bg-accent/12 text-accent hover:bg-accent/20'
              : 'bg-success/12 text-success hover:bg-success/20',
          )}
        >
          <Icon size={12} aria-hidden />
          {label}
        </button>
      }
    >
      <MenuItem onSelect={onReconnect}>{words.reconnect}</MenuItem>
      {onManage && <MenuItem onSelect={onManage}>{texts.manage}</MenuItem>}
      <MenuItem
        danger
        onSelect={() => {
          // Only sets the mark. Calling `onDisconnect` here would open the question while the menu
          // is still closing.
          isLeaving.current = true
        }}
      >
        {words.disconnect}
      </MenuItem>
    </Menu>
  )
}

interface DisconnectQuestionProps {
  tool: ToolEntry
  /** Returns whether the tool is disconnected now. */
  onConfirm: () => Promise<boolean>
  onClose: () => void
}

/**
 * Asks within the card and leaves the work to `onConfirm`. A refusal isn't shown here: the card
 * puts it in its own alert below this block.
 */
export function DisconnectQuestion({ tool, onConfirm, onClose }: DisconnectQuestionProps) {
  const language = useLanguage()
  // Chosen by the same `wayOf` as the menu's words, so the menu item and the question speak of the
  // same kind of connection.
  const { question, consequence } = WORDS[language][wayOf(tool)]
  const texts = TEXTS[language]
  return (
    <div className="mt-3 border-t border-line pt-3">
      <p className="font-medium text-ink">{question(tool.name)}</p>
      <p className="mt-0.5 mb-2.5 text-sm text-muted">{consequence(tool.name)}</p>
      <ConfirmQuestion
        ask={question(tool.name)}
        shortAsk=""
        confirm={texts.disconnect}
        running={texts.disconnecting}
        keep={texts.cancel}
        onConfirm={onConfirm}
        onClose={onClose}
      />
    </div>
  )
}
