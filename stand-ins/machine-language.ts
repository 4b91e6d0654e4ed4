// The language of this machine. The stand-ins speak it, since whoever tries Ombrel wants samples in their own language.

import { languageOfCode, type Texts, textIn } from '../src/shared/interface-language.ts'

export const MACHINE_LANGUAGE = languageOfCode(navigator.language)

export const say = (texts: Texts): string => textIn(MACHINE_LANGUAGE, texts)
