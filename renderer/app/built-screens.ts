// Which views and dialogs of the main window are built. Every screen may ask before it offers a way to one; their
// components stand in `frame/screens.tsx`, and the type-checker holds the two together.

import type { View } from './navigation.ts'

type Dialog = 'tools' | 'setup' | 'connectAgents'

const VIEWS = [
  'home',
  'chat',
  'todos',
  'meetings',
  'history',
  'wiki',
  'admin',
  'settings',
] as const satisfies View[]
const DIALOGS = ['setup'] as const satisfies Dialog[]

export type BuiltView = (typeof VIEWS)[number]
export type BuiltDialog = (typeof DIALOGS)[number]

/** Nothing leads to a view that has none yet. */
export function hasScreen(view: View): boolean {
  return (VIEWS as readonly View[]).includes(view)
}

export function hasDialog(dialog: Dialog): boolean {
  return (DIALOGS as readonly Dialog[]).includes(dialog)
}
