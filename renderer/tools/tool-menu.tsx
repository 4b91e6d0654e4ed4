// What the user can do with a connected tool: connect it again, or disconnect it, which is asked about first.

import { Check, RotateCw } from 'lucide-react'
import { useRef } from 'react'
import { classes } from '../ui/classes.ts'
import { ConfirmQuestion } from '../ui/confirm-row.tsx'
import { Menu, MenuItem } from '../ui/overlays/menu.tsx'
import type { ToolEntry } from './catalogue.ts'
import { type Way, wayOf } from './tool-state.ts'

interface Words {
  reconnect: string
  disconnect: string
  question: (name: string) => string
  consequence: (name: string) => string
}

const WORDS: Record<Way, Words> = {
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
    question: () => 'Disconnect Google?',
    consequence: () => 'All tools of Google share one sign-in, so all of them disconnect. Your notes stay.',
  },
}

interface ToolMenuProps {
  tool: ToolEntry
  isExpired: boolean
  onReconnect: () => void
  /** Opens the settings of the connection, if it has any. */
  onManage?: () => void
  onDisconnect: () => void
}

export function ToolMenu({ tool, isExpired, onReconnect, onManage, onDisconnect }: ToolMenuProps) {
  const words = WORDS[wayOf(tool)]
  const isLeaving = useRef(false)

  /** The question opens only now, since the menu would take the focus from it. */
  function askWhenClosed(event: Event) {
    if (!isLeaving.current) return
    isLeaving.current = false
    event.preventDefault()
    onDisconnect()
  }

  const Icon = isExpired ? RotateCw : Check
  const label = isExpired ? 'Reconnect' : 'Connected'
  return (
    <Menu
      onClosed={askWhenClosed}
      trigger={
        <button
          type="button"
          aria-label={`${tool.name}: ${label}`}
          title={
            isExpired ? 'The connection stopped working — reconnect or disconnect' : 'Reconnect or disconnect'
          }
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
      {onManage && <MenuItem onSelect={onManage}>Manage in Settings</MenuItem>}
      <MenuItem
        danger
        onSelect={() => {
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

export function DisconnectQuestion({ tool, onConfirm, onClose }: DisconnectQuestionProps) {
  const { question, consequence } = WORDS[wayOf(tool)]
  return (
    <div className="mt-3 border-t border-line pt-3">
      <p className="font-medium text-ink">{question(tool.name)}</p>
      <p className="mt-0.5 mb-2.5 text-sm text-muted">{consequence(tool.name)}</p>
      <ConfirmQuestion
        ask={question(tool.name)}
        shortAsk=""
        confirm="Disconnect"
        running="Disconnecting…"
        keep="Cancel"
        onConfirm={onConfirm}
        onClose={onClose}
      />
    </div>
  )
}
