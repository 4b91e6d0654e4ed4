// The language in which the user wants to be spoken to. Most screens know English alone; those that know both ask here.

import { create } from 'zustand'
import type { UiLanguage } from '../../src/shared/contract/settings.ts'
import type { InterfaceLanguage } from '../../src/shared/interface-language.ts'
import { ombrel } from '../ombrel.ts'

const useKnown = create<{ language: InterfaceLanguage }>(() => ({ language: 'en' }))

export const useLanguage = () => useKnown(({ language }) => language)
export const languageNow = () => useKnown.getState().language

export function askLanguage(): void {
  ombrel.settings.getUiLanguage().then(followLanguage, () => {})
}

/** From now on the page speaks as the core says. */
export function followLanguage(answer: UiLanguage): UiLanguage {
  useKnown.setState({ language: answer.effective })
  return answer
}
