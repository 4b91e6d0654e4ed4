// The language of Ombrel's texts in this window.

import { create } from 'zustand'
import { type InterfaceLanguage, languageOfCode } from '../../src/shared/interface-language.ts'

/** The address of the window names the language, so that the first drawing already has it. */
const inAddress = new URLSearchParams(globalThis.location?.search).get('lang')

const useKnown = create<{ language: InterfaceLanguage }>(() => ({
  language: languageOfCode(inAddress ?? ''),
}))

export const useLanguage = () => useKnown(({ language }) => language)
export const languageNow = () => useKnown.getState().language
export const changeLanguage = (language: InterfaceLanguage) => useKnown.setState({ language })
