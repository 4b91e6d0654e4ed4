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
import type { WiredApp } from '../../src/shared/contract/agents.ts'
import type { Texts } from '../../src/shared/interface-language.ts'
import { type LateScreen, lateScreen } from '../app/late-screen.tsx'
import type { View } from '../app/navigation.ts'
import { Home } from '../home/home.tsx'

interface ViewEntry {
  view: View
  label: Texts
  icon: LucideIcon
}

/** The views, in the order of the sidebar. */
export const VIEWS: readonly ViewEntry[] = [
  { view: 'home', label: { en: 'Home', zh: '首页' }, icon: House },
  { view: 'chat', label: { en: 'Chat', zh: '聊天' }, icon: MessageCircle },
  { view: 'todos', label: { en: 'To-dos', zh: '待办' }, icon: ListChecks },
  { view: 'meetings', label: { en: 'Meetings', zh: '会议' }, icon: Calendar },
  { view: 'history', label: { en: 'Dictation', zh: '听写' }, icon: History },
  { view: 'wiki', label: { en: 'Knowledge', zh: '知识库' }, icon: BookOpen },
  { view: 'workspaces', label: { en: 'Workspaces', zh: '工作区' }, icon: FolderOpen },
  // Only shown to admins of a team.
  { view: 'admin', label: { en: 'Admin', zh: '团队管理' }, icon: Users },
  { view: 'settings', label: { en: 'Settings', zh: '设置' }, icon: Settings },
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
  admin: lateScreen(async () => (await import('../team/admin/admin.tsx')).Admin),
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
  connectAgents: lateScreen(async () => (await import('../tools/ai-apps/connect-offer.tsx')).ConnectOffer),
}
