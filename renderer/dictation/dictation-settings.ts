import { createSavedSettings } from '../app/saved-settings.ts'
import { ombrel } from '../ombrel.ts'

/** The settings of dictation, which the settings and Home share. */
export const dictationSettings = createSavedSettings({
  load: ombrel.settings.getDictation,
  save: ombrel.settings.setDictation,
})

/** Whether the keys for dictation are switched on. Assumes so until the settings are loaded. */
export const useHasDictationKeys = () =>
  dictationSettings.use(({ settings }) => !settings || (settings.enabled && settings.toggleHotkey !== 'off'))
