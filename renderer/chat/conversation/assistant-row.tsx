// A reply of the assistant in the conversation, with its sources and with buttons for the user's answer.

import type { ReactNode } from 'react'
import { AGENT_PROFILES, type AgentId, isAgentId } from '../../../src/shared/agent-profiles.ts'
import { splitCard } from '../../../src/shared/chat/card-headlines.ts'
import { splitChips } from '../../../src/shared/chat/chips.ts'
import { languageOfText } from '../../../src/shared/words/language-of-text.ts'
import { AgentAvatar } from '../../agents/agent-avatar.tsx'
import { useHasTeam } from '../../app/assistant-settings.ts'
import { BotAvatar } from '../../avatar/bot-avatar.tsx'
import { Markdown } from '../../markdown/markdown.tsx'
import { classes } from '../../ui/classes.ts'
import { changeRow } from '../chat-state.ts'
import type { ChatRow } from '../messages.ts'
import { RunCard } from '../runs/run-card.tsx'
import { Chips, readChip } from './chips.tsx'
import { MessageActions } from './message-actions.tsx'
import { SourcesRow } from './sources-row.tsx'
import { splitReply } from './split-reply.ts'

export function AssistantRow({ row, hasChips }: { row: ChatRow; hasChips: boolean }) {
  const { sources, backend } = row
  const hasTeam = useHasTeam()
  const { text, chips } = readReply(row)
  const { words, card } = row.asksGoAhead ? splitCard(text) : { words: text, card: '' }
  const offered = hasChips ? chips.map(readChip) : []
  return (
    <div className="group">
      {backend && (hasTeam && isAgentId(backend) ? <AgentName id={backend} /> : <AssistantName />)}
      {words.trim() && (
        <div className="divide-y divide-line">
          {splitReply(words).map((part, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the parts never change their order
            <Markdown key={at} content={part} className="whitespace-pre-line not-first:pt-3 not-last:pb-3" />
          ))}
        </div>
      )}
      {/* Nothing that a model writes looks like this, nor can it change how the card is shown. */}
      {card && (
        <Markdown
          content={card}
          className="mt-3 rounded-xl border border-line bg-surface px-4 py-3 [&_blockquote]:text-ink [&_blockquote]:not-italic"
        />
      )}
      {row.run && <RunCard run={row.run} language={languageOfText(row.run.task)} />}
      {offered.length > 0 && (
        <Chips
          chips={offered}
          answers={row.answers}
          onAnswered={() => changeRow(row.ts, { suggestions: undefined })}
        />
      )}
      {sources && sources.length > 0 && <SourcesRow sources={sources} />}
      <MessageActions row={row} />
    </div>
  )
}

/** Separates the text of a reply from its suggested answers, which earlier versions have stored inside the text. */
function readReply({ content, suggestions = [] }: ChatRow): { text: string; chips: string[] } {
  const found = splitChips(content)
  if (suggestions.length > 0 || found.chips.length === 0) return { text: content, chips: suggestions }
  return found
}

function AgentName({ id }: { id: AgentId }) {
  return (
    <p className="mb-1.5 flex items-center gap-2 font-medium text-ink">
      <AgentAvatar id={id} size={18} />
      {AGENT_PROFILES[id].name}
    </p>
  )
}

export function AssistantName({ isAtWork, children }: { isAtWork?: boolean; children?: ReactNode }) {
  return (
    <p className="mb-1.5 flex items-center gap-2 font-medium text-ink">
      <span className={classes('flex', isAtWork && 'animate-breathe')}>
        <BotAvatar size={18} />
      </span>
      Ombrel
      {children}
    </p>
  )
}
