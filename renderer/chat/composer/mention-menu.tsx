// The list of coding agents that opens above the message field when the user types "@".

import { type KeyboardEvent, useState } from 'react'
import { AGENT_PROFILES, agentStateLine } from '../../../src/shared/agent-profiles.ts'
import type { AgentHealth } from '../../../src/shared/contract/bot-agents.ts'
import { AgentAvatar } from '../../agents/agent-avatar.tsx'
import { useAgents } from '../../agents/known-agents.ts'
import { StateDot } from '../../agents/state-dot.tsx'
import { useSuggestions } from '../../ui/fields/suggestions.tsx'
import { chatLanguage, useChat } from '../chat-state.ts'
import { isNamedBy, mentionAt } from './agent-mention.ts'
import { insertMention, messageField } from './insert-mention.ts'

const LIST_KEYS = ['ArrowDown', 'ArrowUp', 'PageDown', 'PageUp', 'Enter', 'Tab', 'Escape']

const LABEL = { en: 'Agents', zh: '可以 @ 的队友' }

export function useMentions(isOffered: boolean) {
  const language = useChat(chatLanguage)
  /** What stands after the "@"; null if there is no "@" at the caret. */
  const [letters, setLetters] = useState<string | null>(null)
  const [hasMoved, setMoved] = useState(false)
  const agents = useAgents((known) => known.agents)
  const isMentioning = isOffered && letters !== null
  const items = (agents ?? []).filter(({ id, found }) => isMentioning && found && isNamedBy(id, letters))
  const isOpen = items.length > 0
  const close = () => setLetters(null)

  const { inputProps, menuProps, rows } = useSuggestions({
    label: LABEL[language],
    text: letters ?? '',
    onType: () => {},
    items,
    keyOf: ({ id }) => id,
    children: (agent) => <Choice agent={agent} />,
    onPick({ id }) {
      close()
      insertMention(id)
    },
    onEscape: close,
    picksOnTab: true,
    isOpen,
    prefersFirst: true,
  })

  return {
    close,
    /** Looks for a mention at the caret. To be called whenever the text or the caret has changed. */
    look() {
      const { value, selectionStart } = messageField.current!
      setLetters(mentionAt(value, selectionStart))
      setMoved(false)
    },
    /** Returns whether the key belongs to the list. */
    takeKey(event: KeyboardEvent): boolean {
      if (!isOpen || event.shiftKey || !LIST_KEYS.includes(event.key)) return false
      // With a mere "@", Enter sends the message, unless the user has moved to an agent.
      if (event.key === 'Enter' && letters === '' && !hasMoved) return false
      if (event.key !== 'Tab') setMoved(true)
      inputProps.onKeyDown(event)
      return true
    },
    fieldProps: isOpen && {
      'aria-autocomplete': inputProps['aria-autocomplete'],
      'aria-controls': inputProps['aria-controls'],
      'aria-activedescendant': inputProps['aria-activedescendant'],
    },
    menu: isOpen && (
      <ul
        {...menuProps}
        className="absolute bottom-full left-0 z-10 mb-1.5 w-88 max-w-full animate-appear rounded-lg bg-card p-1 shadow-float"
      >
        {rows}
      </ul>
    ),
  }
}

function Choice({ agent }: { agent: AgentHealth }) {
  const language = useChat(chatLanguage)
  const { name, tagline } = AGENT_PROFILES[agent.id]
  return (
    <span className="flex items-center gap-2.5">
      <AgentAvatar id={agent.id} />
      <span className="min-w-0 flex-1">
        <span className="flex items-center gap-1.5 font-medium text-ink">
          {name}
          <StateDot state={agent.state} />
        </span>
        <span className="block truncate text-sm text-muted">
          {agentStateLine(agent.id, agent)[language] || tagline[language]}
        </span>
      </span>
    </span>
  )
}
