// The views and dialogs of the main window that exist already. A screen asks here before it shows a button that opens one. Their
// components are listed in `frame/screens.tsx`, and the type-checker makes sure that the two lists agree.

import type { View } from './navigation.ts'

type Dialog = 'tools' | 'setup' | 'connectAgents'

const VIEWS = [
  'home',
  'chat',
  'todos',
  'meetings',
  'history',
  'wiki',
  'workspaces',
  'admin',
  'settings',
] as const satisfies View[]
const DIALOGS = ['tools', 'setup'] as const satisfies Dialog[]

export type BuiltView = (typeof VIEWS)[number]
export type BuiltDialog = (typeof DIALOGS)[number]

export function hasScreen(view: View): boolean {
  return (VIEWS as readonly View[]).includes(view)
}

export function hasDialog(dialog: Dialog): boolean {
  return (DIALOGS as readonly Dialog[]).includes(dialog)
}
