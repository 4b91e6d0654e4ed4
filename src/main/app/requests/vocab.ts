/*
 * Answers a page's requests to list, add, remove and restore vocabulary terms. The names of
 * entities are awaited first, since the list is built with them. Adding answers false when
 * `addVocabularyTerm` returns null, as for "today".
 */
import type { VocabRequests } from '../../../shared/contract/vocab.ts'
import { text } from '../../../shared/untrusted.ts'
import { entityNames } from '../../knowledge/personal-vocabulary.ts'
import {
  addVocabularyTerm,
  removeVocabularyTerm,
  restoreVocabularyTerm,
  vocabularyItems,
} from '../../knowledge/vocabulary.ts'
import type { HandlersOf } from './handlers.ts'

export const vocabHandlers: HandlersOf<VocabRequests> = {
  'vocab:list': async () => vocabularyItems(await entityNames()),
  'vocab:add': (term) => addVocabularyTerm(text(term)) !== null,
  'vocab:remove': (term) => removeVocabularyTerm(text(term), { forGood: true }),
  'vocab:restore': (term) => restoreVocabularyTerm(text(term)),
}
