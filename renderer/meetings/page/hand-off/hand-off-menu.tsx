import { ChevronDown, FileText, type LucideIcon, Mail, Search, Sparkles } from 'lucide-react'
import { useEffect } from 'react'
import { followAgents, useReadyAgents } from '../../../agents/known-agents.ts'
import { useApp } from '../../../app/store.ts'
import { Button } from '../../../ui/button.tsx'
import { Chip } from '../../../ui/chip.tsx'
import { classes } from '../../../ui/classes.ts'
import { Menu, MenuItem, MenuLabel, MenuSeparator } from '../../../ui/overlays/menu.tsx'
import { usePage } from '../page-state.ts'
import { type ChatTask, chatRequest } from './chat-request.ts'

interface HandOffOption {
  type: ChatTask
  label: string
  subtext: string
  badge?: string
  icon: LucideIcon
}

const OPTIONS: HandOffOption[] = [
  {
    type: 'meeting',
    label: 'Hand off the whole meeting',
    subtext: 'Work the open items, end to end',
    icon: Sparkles,
  },
  {
    type: 'minutes',
    label: 'Draft the meeting minutes',
    subtext: 'Shareable MoM — overview, decisions, actions',
    badge: 'MOM',
    icon: FileText,
  },
  {
    type: 'email',
    label: 'Write a follow-up email',
    subtext: 'Recaps what we agreed, ready to send',
    icon: Mail,
  },
]
const RESEARCH: HandOffOption = {
  type: 'research',
  label: 'Research across meetings',
  subtext: 'Pull in past calls and your pages',
  icon: Search,
}
/** Only coding agents can search the web. */
const WEB_RESEARCH: HandOffOption = {
  type: 'web research',
  label: 'Research across meetings & web',
  subtext: 'Pull in past calls + outside context',
  icon: Search,
}

/** Hands the meeting to the assistant in Chat, with one of four tasks. */
export function HandOffMenu({ onOpen }: { onOpen: () => void }) {
  useEffect(followAgents, [])
  const hasAgent = useReadyAgents().length > 0
  const handOff = (type: ChatTask) => {
    const { meeting } = usePage.getState()
    if (meeting) useApp.getState().sendToChat(chatRequest(meeting, type))
  }
  return (
    <Menu
      // A click elsewhere closes the menu, and also reaches what was clicked.
      modal={false}
      onOpenChange={(isOpen) => isOpen && onOpen()}
      className="w-80"
      trigger={
        <Button variant="primary" icon={<Sparkles size={14} />} className="group/trigger">
          Hand off to agent
          <ChevronDown
            size={14}
            aria-hidden
            className="-mr-1 ml-1 inline transition-transform group-data-[state=open]/trigger:rotate-180"
          />
        </Button>
      }
    >
      <MenuLabel>
        <span className="block font-medium text-ink">Hand this meeting to the agent</span>
        <span className="block truncate">It has the summary, your notes & transcript</span>
      </MenuLabel>
      <MenuSeparator />
      {[...OPTIONS, hasAgent ? WEB_RESEARCH : RESEARCH].map(({ type, label, subtext, badge, icon: Icon }) => (
        <MenuItem
          key={type}
          icon={<Icon size={15} className={classes(badge !== undefined && 'text-accent')} />}
          onSelect={() => handOff(type)}
        >
          <span className="flex items-center gap-2">
            {label}
            {badge && <Chip tone="accent">{badge}</Chip>}
          </span>
          <span className="block truncate text-sm text-faint">{subtext}</span>
        </MenuItem>
      ))}
      <MenuSeparator />
      <MenuLabel>
        <span className="block whitespace-normal">
          Runs in Ombrel Chat{hasAgent && ' — answered directly or via your CLI agent'}
        </span>
      </MenuLabel>
    </Menu>
  )
}
