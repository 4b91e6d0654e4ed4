import { create } from 'zustand'
import { createNavigation, type Navigation } from './navigation.ts'
import { createSession, type Session } from './session.ts'

export type AppState = Navigation & Session

/** What the screens of the main window share. Every window's page has a store of its own. */
export const useApp = create<AppState>()((...store) => ({
  ...createNavigation(...store),
  ...createSession(...store),
}))
