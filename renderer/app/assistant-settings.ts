// How the assistant is, and what it calls the user. Home and the account menu show it as soon as it is changed.

import { ombrel } from '../ombrel.ts'
import { createSaved } from './use-saved.ts'

export const assistantSettings = createSaved({
  load: ombrel.settings.getAssistant,
  save: ombrel.settings.setAssistant,
})

/** Empty when the user has not said how they want to be called. */
export const useCallName = () => assistantSettings.use(({ settings }) => settings?.addressAs.trim() ?? '')
