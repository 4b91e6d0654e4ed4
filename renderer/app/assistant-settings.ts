// The settings of the assistant, such as its character and what it calls the user. All screens share them, so a change shows
// everywhere at once.

import { ombrel } from '../ombrel.ts'
import { createSavedSettings } from './saved-settings.ts'

export const assistantSettings = createSavedSettings({
  load: ombrel.settings.getAssistant,
  save: ombrel.settings.setAssistant,
})

/** What the assistant calls the user; empty when the user has not chosen a name. */
export const useCallName = () => assistantSettings.use(({ settings }) => settings?.addressAs.trim() ?? '')

/**
 * Whether the agent team is switched on. With it, the user names agents in a message and gives them folders. Without it, they choose
 * one agent, which gets no folder.
 */
export const useHasTeam = () => assistantSettings.use(({ settings }) => settings?.agentTeam !== false)
