import { createSaved } from '../app/use-saved.ts'
import { ombrel } from '../ombrel.ts'

/** Home shows some of them too. */
export const dictationSettings = createSaved({
  load: ombrel.settings.getDictation,
  save: ombrel.settings.setDictation,
})

/** As long as nothing else is known, they work. */
export const useHasDictationKeys = () =>
  dictationSettings.use(({ settings }) => !settings || (settings.enabled && settings.toggleHotkey !== 'off'))
