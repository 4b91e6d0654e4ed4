import type { DictationMode } from '../../src/shared/contract/dictation.ts'

/** Marks translations and questions in the history. A plain dictation needs no mark. */
export const MODE_LABELS: Record<DictationMode, string | null> = {
  fix: null,
  ask: 'Ask',
  translate: 'Translate',
}
