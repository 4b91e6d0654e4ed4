import type { DictationMode } from '../../src/shared/contract/dictation.ts'
import type { Texts } from '../../src/shared/interface-language.ts'

/** Marks translations and questions in the history. A plain dictation needs no mark. */
export const MODE_LABELS: Record<DictationMode, Texts | null> = {
  fix: null,
  ask: { en: 'Ask', zh: '提问' },
  translate: { en: 'Translate', zh: '翻译' },
}
