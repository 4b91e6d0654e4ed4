// Asks the user to approve calls that the application holds back. The application itself shows these calls, with a button.

import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'

export const askForWord = (language: InterfaceLanguage) =>
  textIn(language, { en: 'Shall I do that?', zh: '要我这样做吗？' })
