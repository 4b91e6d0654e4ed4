import { testReadingTime } from '../../testing/hostile-texts.ts'
import { isEndlessCommitment } from './endless-commitments.ts'
import { splitProgressNotes } from './schedules/progress-notes.ts'

testReadingTime({
  'a commitment': (text) => [isEndlessCommitment(text), isEndlessCommitment(`take my ${text}`)],
  'notes on progress': (text) => [
    splitProgressNotes(`\`\`\`progress\n${text}`),
    splitProgressNotes(text.replaceAll(' ', '\n```progress\n')),
  ],
})
