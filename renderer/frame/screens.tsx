// The views and dialogs of the main window with their components.

import {
  BookOpen,
  Calendar,
  FolderOpen,
  History,
  House,
  ListChecks,
  type LucideIcon,
  MessageCircle,
  Settings,
  Users,
} from 'lucide-react'
import type { ComponentType } from 'react'
import type { WiredApp } from '../../src/shared/contract/ai-apps.ts'
import { type LateScreen, lateScreen } from '../app/late-screen.tsx'
import type { View } from '../app/navigation.ts'
import { Home } from '../home/home.tsx'

interface ViewEntry {
  view: View
  label: string
  icon: LucideIcon
}

/** The views, in the order of the sidebar. */
export const VIEWS: readonly ViewEntry[] = [
  { view: 'home', label: 'Home', icon: House },
  { view: 'chat', label: 'Chat', icon: MessageCircle },
  { view: 'todos', label: 'To-dos', icon: ListChecks },
  { view: 'meetings', label: 'Meetings', icon: Calendar },
  { view: 'history', label: 'Dictation', icon: History },
  { view: 'wiki', label: 'Knowledge', icon: BookOpen },
  { view: 'workspaces', label: 'Workspaces', icon: FolderOpen },
  // Only shown to admins of a team.
  { view: 'admin', label: 'Admin', icon: Users },
  { view: 'settings', label: 'Settings', icon: Settings },
]

export const SCREENS: Record<View, ComponentType | LateScreen> = {
  // The window opens with Home, so its code is loaded together with the window's.
  home: Home,
  chat: lateScreen(async () => (await import('../chat/chat.tsx')).Chat),
  todos: lateScreen(async () => (await import('../todos/todos.tsx')).Todos),
  meetings: lateScreen(async () => (await import('../meetings/meetings.tsx')).Meetings),
  history: lateScreen(async () => (await import('../dictation/history.tsx')).History),
  wiki: lateScreen(async () => {
    const { fetchPages, Knowledge } = await import('../knowledge/knowledge.tsx')
    fetchPages()
    return Knowledge
  }),
  workspaces: lateScreen(async () => (await import('../workspaces/workspaces.tsx')).Workspaces),
  admin: lateScreen(async () => (await import('../team/admin.tsx')).Admin),
  settings: lateScreen(async () => (await import('../settings/settings.tsx')).Settings),
}

interface Dialogs {
  /** Tools & Agents. */
  tools: ComponentType
  /** Sets up a recording. */
  setup: ComponentType
  /** Offers to give the installed AI applications Ombrel's memory. */
  connectAgents: ComponentType<{ agents: WiredApp[]; onClose: () => void }>
}

export const DIALOGS: Dialogs = {
  tools: lateScreen(async () => (await import('../tools/tools-dialog.tsx')).ToolsDialog),
  setup: lateScreen(async () => (await import('../meetings/setup/setup-modal.tsx')).SetupModal),
  connectAgents: lateScreen(async () => (await import('../tools/agents/connect-offer.tsx')).ConnectOffer),
}
