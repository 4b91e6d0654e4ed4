import { testReadingTime } from '../../testing/hostile-texts.ts'
import { chunkContent } from './chunks.ts'
import { askedTime } from './time-phrase.ts'
import { titleFit } from './title-terms.ts'
import { findWord, tokenize } from './words.ts'

testReadingTime({
  'a question': (text) => [askedTime(text), titleFit(text)(text), tokenize(text), findWord(text, 'a')],
  'a page': chunkContent,
})
