// The views and dialogs of the main window. Whoever builds one gives it its screen here; until then the panel of a view
// stays empty, and nothing offers to open a dialog.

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
import type { WiredApp } from '../../src/shared/contract/connections.ts'
import { type LateScreen, lateScreen } from './late-screen.tsx'
import type { View } from './navigation.ts'

interface ViewEntry {
  view: View
  label: string
  icon: LucideIcon
  Screen?: LateScreen
}

/** In the order of the sidebar. */
export const VIEWS: readonly ViewEntry[] = [
  { view: 'home', label: 'Home', icon: House },
  { view: 'chat', label: 'Chat', icon: MessageCircle },
  {
    view: 'todos',
    label: 'To-dos',
    icon: ListChecks,
    Screen: lateScreen(async () => (await import('../todos/todos.tsx')).Todos),
  },
  {
    view: 'meetings',
    label: 'Meetings',
    icon: Calendar,
    Screen: lateScreen(async () => (await import('../meetings/meetings.tsx')).Meetings),
  },
  { view: 'history', label: 'Dictation', icon: History },
  { view: 'wiki', label: 'Knowledge', icon: BookOpen },
  { view: 'workspaces', label: 'Workspaces', icon: FolderOpen },
  // Only for those who administer a team.
  { view: 'admin', label: 'Admin', icon: Users },
  { view: 'settings', label: 'Settings', icon: Settings },
]

interface Dialogs {
  /** Tools & Agents. */
  tools?: ComponentType
  /** Sets up a recording. */
  setup: ComponentType
  /** Offers to give the installed AI applications Ombrel's memory. */
  connectAgents?: ComponentType<{ agents: WiredApp[]; onClose: () => void }>
}

export const DIALOGS: Dialogs = {
  setup: lateScreen(async () => (await import('../meetings/setup/setup-modal.tsx')).SetupModal),
}

export function hasScreen(view: View): boolean {
  return VIEWS.some((entry) => entry.view === view && entry.Screen)
}
