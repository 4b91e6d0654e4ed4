import { testReadingTime } from '../../testing/hostile-texts.ts'
import { escapeMarkdown } from './escape-markdown.ts'
import { hasNothingToSay } from './quiet-words.ts'
import { isUnwelcome } from './unwelcome-words.ts'

testReadingTime({
  'a message': (text) => [isUnwelcome(text), escapeMarkdown(text), hasNothingToSay(text)],
})
