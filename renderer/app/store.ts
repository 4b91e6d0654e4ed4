import { create } from 'zustand'
import { createNavigation, type Navigation } from './navigation.ts'
import { createSession, type Session } from './session.ts'

export type AppState = Navigation & Session

/** The state that the screens of the main window share. Each window has its own. */
export const useApp = create<AppState>()((set, get) => ({
  ...createNavigation(set, get),
  ...createSession(set, get),
}))
