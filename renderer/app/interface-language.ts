// The language of Ombrel's texts, as the user has chosen it. Most screens are in English only; those with Chinese texts ask here.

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

/** Switches the page to the language that the core has told. */
export function followLanguage(answer: UiLanguage): UiLanguage {
  useKnown.setState({ language: answer.effective })
  return answer
}
