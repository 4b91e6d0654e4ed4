/*
 * Checks in English and Chinese that labels for unnamed speakers are told from real names, first
 * as whole labels and then at the start of a sentence. The tests filter for the strings that were
 * judged wrongly and expect an empty list, so a failure prints the offending strings.
 */
import { expect, test } from 'vitest'
import { aboutPlaceholderSpeaker, isPlaceholderSpeaker } from './placeholder-speakers.ts'

test('labels such as "Speaker 2" are told from names', () => {
  const labels = [
    ...[
      'Speaker',
      'speaker 2',
      'Speaker A',
      ' the  speaker #3 ',
      'spk1',
      'Others',
      'Unknown speaker',
      'Room',
    ],
    ...['the other participant', 'mic', '说话人1', '发言人', '未知说话人 12', '对方'],
  ]
  // "Tom Speaker" and "说话人工作室" contain a label without being one, so the pattern has to be
  // anchored at both ends.
  const names = [
    'Ann Lee',
    'Tom Speaker',
    'Guesty',
    'Speakerdeck',
    'Personio',
    'Roomba',
    '王伟',
    '说话人工作室',
  ]
  expect(labels.filter((label) => !isPlaceholderSpeaker(label))).toEqual([])
  expect(names.filter(isPlaceholderSpeaker)).toEqual([])
})

test('sentences about an unnamed speaker are told from those about a person with a name', () => {
  const aboutNobody = [
    'Speaker 2 will send the deck on Friday',
    "Speaker's team moved to Berlin",
    'Speaker负责定价',
    'An unidentified speaker prefers weekly updates',
    '对方下周给报价',
  ]
  // "Other people" is no match because "people" isn't among the nouns that may follow "other".
  const aboutSomebody = [
    'Ann Lee prefers weekly updates',
    'Speakerdeck hosts the slides',
    'Other people matter',
  ]
  expect(aboutNobody.filter((sentence) => !aboutPlaceholderSpeaker(sentence))).toEqual([])
  expect(aboutSomebody.filter(aboutPlaceholderSpeaker)).toEqual([])
})
