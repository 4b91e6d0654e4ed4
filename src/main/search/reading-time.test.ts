import { testReadingTime } from '../../testing/hostile-texts.ts'
import { chunkContent } from './chunks.ts'
import { parseTemporalWindow } from './time-phrase.ts'
import { titleTerms } from './title-terms.ts'
import { findWord, tokenize } from './words.ts'

testReadingTime({
  'a question': (text) => [parseTemporalWindow(text), titleTerms(text), tokenize(text), findWord(text, 'a')],
  'a page': chunkContent,
})
