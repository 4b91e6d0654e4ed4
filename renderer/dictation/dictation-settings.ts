import type { Texts } from '../../src/shared/interface-language.ts'
import { createSavedSettings } from '../app/saved-settings.ts'
import { ombrel } from '../ombrel.ts'

/** The settings of dictation, which the settings and Home share. */
export const dictationSettings = createSavedSettings({
  load: ombrel.settings.getDictation,
  save: ombrel.settings.setDictation,
})

export const DICTATION_OFF: Texts = {
  en: 'Dictation is turned off — enable it in Settings.',
  zh: '听写已关闭——可以在设置中打开。',
}

/** Whether the keys for dictation are switched on. Assumes so until the settings are loaded. */
export const useHasDictationKeys = () =>
  dictationSettings.use(({ settings }) => !settings || (settings.enabled && settings.toggleHotkey !== 'off'))
