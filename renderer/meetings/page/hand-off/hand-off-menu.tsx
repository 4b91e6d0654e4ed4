/*
 * Offers the tasks with which the meeting on the page can be handed to the assistant in Chat.
 * Picking one reads the meeting from the page state, has `chatRequest` word the message, and
 * passes the message to the app store together with the meeting's id. Whether a coding agent is
 * ready decides both which research task is listed and how the closing line ends.
 */
import { ChevronDown, FileText, type LucideIcon, Mail, Search, Sparkles } from 'lucide-react'
import { useEffect } from 'react'
import type { Texts } from '../../../../src/shared/interface-language.ts'
import { followAgents, useReadyAgents } from '../../../agents/known-agents.ts'
import { useApp } from '../../../app/store.ts'
import { Button } from '../../../ui/button.tsx'
import { Chip } from '../../../ui/chip.tsx'
import { classes } from '../../../ui/classes.ts'
import { languageNow, useLanguage } from '../../../ui/language.ts'
import { Menu, MenuItem, MenuLabel, MenuSeparator } from '../../../ui/overlays/menu.tsx'
import { usePage } from '../page-state.ts'
import { type ChatTask, chatRequest } from './chat-request.ts'

interface Option {
  label: string
  subtext: string
  /**
   * Without a badge no chip is drawn. Only the English minutes have one.
   */
  badge?: string
}

/**
 * Extending the record makes the compiler ask for an entry per task in both languages, so a new
 * `ChatTask` can't be listed without its texts.
 */
interface MenuTexts extends Record<ChatTask, Option> {
  open: string
  title: string
  titleMore: string
  runs: string
  /** Follows `runs` if there are coding agents. */
  withAgent: string
}

/**
 * `withAgent` brings its own space or dash, because it is rendered directly behind `runs`.
 */
const TEXTS: Texts<MenuTexts> = {
  en: {
    open: 'Hand off to agent',
    title: 'Hand this meeting to the agent',
    titleMore: 'It has the summary, your notes & transcript',
    meeting: { label: 'Hand off the whole meeting', subtext: 'Work the open items, end to end' },
    minutes: {
      label: 'Draft the meeting minutes',
      subtext: 'Shareable MoM — overview, decisions, actions',
      badge: 'MOM',
    },
    email: { label: 'Write a follow-up email', subtext: 'Recaps what we agreed, ready to send' },
    research: { label: 'Research across meetings', subtext: 'Pull in past calls and your pages' },
    'web research': {
      label: 'Research across meetings & web',
      subtext: 'Pull in past calls + outside context',
    },
    runs: 'Runs in Ombrel Chat',
    withAgent: ' — answered directly or via your CLI agent',
  },
  zh: {
    open: '交给助理',
    title: '把这场会议交给助理',
    titleMore: '它看得到纪要、你的笔记和转写',
    meeting: { label: '交出整场会议', subtext: '把没了结的事一件件办完' },
    minutes: { label: '起草会议纪要', subtext: '可以分享的纪要——概述、决定、行动项' },
    email: { label: '写一封跟进邮件', subtext: '回顾说定的事，看过就能发' },
    research: { label: '在其他会议里调研', subtext: '结合以前的会议和你的知识页面' },
    'web research': { label: '在其他会议和网上调研', subtext: '结合以前的会议和外面的资料' },
    runs: '在 Ombrel 聊天里进行',
    withAgent: '——助理直接回答或交给队友',
  },
}

/**
 * Both kinds of research can share an icon, since the menu lists one or the other and not both.
 */
const ICONS: Record<ChatTask, LucideIcon> = {
  meeting: Sparkles,
  minutes: FileText,
  email: Mail,
  research: Search,
  'web research': Search,
}

/** Hands the meeting to the assistant in Chat, with one of four tasks. */
export function HandOffMenu({ onOpen }: { onOpen: () => void }) {
  // The empty list makes this run when the button mounts, not at each opening of the menu.
  useEffect(followAgents, [])
  const texts = TEXTS[useLanguage()]
  const hasAgent = useReadyAgents().length > 0
  // Only coding agents can search the web.
  const tasks: ChatTask[] = ['meeting', 'minutes', 'email', hasAgent ? 'web research' : 'research']
  const handOff = (task: ChatTask) => {
    // The meeting is read at the moment of the click, so the message carries its current title
    // even if that changed while the menu was open. Without a meeting the click does nothing.
    const { meeting } = usePage.getState()
    if (!meeting) return
    // A hook can't be called in an event handler, hence `languageNow` here and `useLanguage`
    // above.
    const text = chatRequest(meeting, task, languageNow())
    // The id goes along separately because the text names the meeting only by title and time, and
    // `chatRequest` may even leave out the title.
    useApp.getState().sendToChat({ text, handedMeeting: meeting.id })
  }
  // `onOpen` is called when the menu opens, but not when it closes.
  return (
    <Menu
      // A click elsewhere closes the menu, and also reaches what was clicked.
      modal={false}
      onOpenChange={(isOpen) => isOpen && onOpen()}
      className="w-80"
      trigger={
        <Button variant="primary" icon={<Sparkles size={14} />} className="group/trigger">
          {texts.open}
          <ChevronDown
            size={14}
            aria-hidden
            className="-mr-1 ml-1 inline transition-transform group-data-[state=open]/trigger:rotate-180"
          />
        </Button>
      }
    >
      <MenuLabel>
        <span className="block font-medium text-ink">{texts.title}</span>
        <span className="block truncate">{texts.titleMore}</span>
      </MenuLabel>
      <MenuSeparator />
      {tasks.map((task) => {
        // The capital letter matters: JSX would take a lower-case name for an HTML element.
        const Icon = ICONS[task]
        const { label, subtext, badge } = texts[task]
        return (
          <MenuItem
            key={task}
            icon={<Icon size={15} className={classes(task === 'minutes' && 'text-accent')} />}
            onSelect={() => handOff(task)}
          >
            <span className="flex items-center gap-2">
              {label}
              {badge && <Chip tone="accent">{badge}</Chip>}
            </span>
            <span className="block truncate text-sm text-faint">{subtext}</span>
          </MenuItem>
        )
      })}
      <MenuSeparator />
      <MenuLabel>
        <span className="block whitespace-normal">
          {texts.runs}
          {hasAgent && texts.withAgent}
        </span>
      </MenuLabel>
    </Menu>
  )
}
