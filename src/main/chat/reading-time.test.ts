import { testReadingTime } from '../../testing/hostile-texts.ts'
import { escapeMarkdown } from './escape-markdown.ts'
import { isUnwelcome } from './unwelcome-words.ts'

testReadingTime({
  'a message': (text) => [isUnwelcome(text), escapeMarkdown(text)],
})
