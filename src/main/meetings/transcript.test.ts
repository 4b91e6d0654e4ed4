import { expect, test } from 'vitest'
import { parseTranscript } from './transcript.ts'

test('a transcript is read as a list of utterances with their speaker and time', () => {
  const transcript = `# Phone test

Started 10:00

## Room  _(00:02 – 00:09)_

So, are we all here?
Good.

### not a header
## mic  _(1:02:10 – 1:02:15)_


## Lena Vogel
Okay, I will send the deck.
`
  expect(parseTranscript(transcript)).toEqual([
    { channel: 'Room', time: '00:02 – 00:09', text: 'So, are we all here?\nGood.\n\n### not a header' },
    { channel: 'Lena Vogel', text: 'Okay, I will send the deck.' },
  ])
  expect(parseTranscript('')).toEqual([])
  expect(parseTranscript('## mic  _(00:01 – 00:02)_\r\n\r\nHi\r\n')).toEqual([
    { channel: 'mic', time: '00:01 – 00:02', text: 'Hi' },
  ])
})
