/*
 * Shows a button whose menu hands the open meeting to Chat. Opening the menu calls `onOpen`, and
 * choosing an entry passes its `type` to `handOff`. That reads the meeting from the page store,
 * builds a request from both with `chatRequest` and gives it to `sendToChat` of the app store. The
 * entries come from a fixed table, and nothing about the choice is kept here.
 */
import { ChevronDown, FileText, type LucideIcon, Mail, Search, Sparkles } from 'lucide-react'
import { useApp } from '../../../app/store.ts'
import { Button } from '../../../ui/button.tsx'
import { Chip } from '../../../ui/chip.tsx'
import { classes } from '../../../ui/classes.ts'
import { Menu, MenuItem, MenuLabel, MenuSeparator } from '../../../ui/overlays/menu.tsx'
import { usePage } from '../page-state.ts'
import { type ChatTask, chatRequest } from './chat-request.ts'

interface HandoffOption {
  /**
   * Decides which request is built, and is also the React key of the entry, so no two options may
   * share it.
   */
  type: ChatTask
  label: string
  subtext: string
  /**
   * An option that has one also gets its icon in the accent colour.
   */
  badge?: string
  icon: LucideIcon
}

const HANDOFF_OPTIONS: HandoffOption[] = [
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
  {
    type: 'research',
    // The assistant can't look anything up on the web yet.
    label: 'Research across meetings',
    subtext: 'Pull in past calls and your pages',
    icon: Search,
  },
]

/** Gives the meeting to the assistant in Chat, with one of four tasks. */
export function HandoffMenu({ onOpen }: { onOpen: () => void }) {
  // Reads both stores at the moment of the choice instead of subscribing to them, so a change of
  // the meeting alone doesn't draw the menu again. Without a meeting the choice does nothing.
  const handOff = (type: ChatTask) => {
    const { meeting } = usePage.getState()
    if (meeting) useApp.getState().sendToChat(chatRequest(meeting, type))
  }
  // `onOpenChange` gets false when the menu closes, so the check of `isOpen` keeps `onOpen` for
  // the opening.
  return (
    <Menu
      // The press that closes it does what it does elsewhere.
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
      {HANDOFF_OPTIONS.map(({ type, label, subtext, badge, icon: Icon }) => (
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
      <MenuLabel>Runs in Ombrel Chat</MenuLabel>
    </Menu>
  )
}
