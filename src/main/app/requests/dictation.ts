import type { DictationRequests } from '../../../shared/contract/dictation.ts'
import { flag, text } from '../../../shared/untrusted.ts'
import { entityNames } from '../../knowledge/personal-vocabulary.ts'
import { addVocabularyTerm, removeVocabularyTerm, vocabularyItems } from '../../knowledge/vocabulary.ts'
import { setDictationInteractive } from '../../windows/dictation-overlay.ts'
import type { HandlersOf } from './handlers.ts'

export const dictationHandlers: HandlersOf<DictationRequests> = {
  'vocab:list': async () => vocabularyItems(await entityNames()),
  'vocab:add': (term) => addVocabularyTerm(text(term)) !== null,
  'vocab:remove': (term) => removeVocabularyTerm(text(term)),
  'dictation:setInteractive': (interactive) => setDictationInteractive(flag(interactive)),
}
