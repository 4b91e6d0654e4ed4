import type { DictationMode } from '../../src/shared/contract/dictation.ts'

/** What is said of a dictation that does more than write down the words. */
export const MODE_LABELS: Record<DictationMode, string | null> = {
  fix: null,
  ask: 'Ask',
  translate: 'Translate',
}
