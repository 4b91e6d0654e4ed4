/*
 * Checks which labels belong to the user's own tile, and which aren't people, in English and
 * Chinese.
 */
import { expect, test } from 'vitest'
import { isParticipantName, isSpeakerName, selfTileName } from './tile-labels.ts'

// The word for the user must end at a space, comma or bracket, so "(Your camera is off)" doesn't
// count. A colon before the brackets rules a label out.
test.each([
  ['Maya Lindqvist (You)', 'Maya Lindqvist'],
  ['Maya (You, presenting)', 'Maya'],
  ['Maya (Northpine) (me)', 'Maya (Northpine)'],
  ['周岚（你）', '周岚'],
  ['周岚 (我，正在共享)', '周岚'],
  ['Maya Lindqvist', null],
  ['Maya (Host)', null],
  ['Maya (Your camera is off)', null],
  ['周岚 (你的摄像头已关闭)', null],
  ['Note: (you) said', null],
  ['Note: that (you)', null],
  ['(You)', null],
])(
  'the label "%s" is that of the user’s own tile, with the name %s, or null if it is not',
  (label, expected) => expect(selfTileName(label)).toBe(expected),
)

test('labels that are not people are recognised', () => {
  // "Downey" stays because "Downloads" is matched as a whole word.
  const labels = ['Ana', 'Audio', 'media controls: pause', 'Downloads', 'Downey', '屏幕']
  expect(labels.filter(isSpeakerName)).toEqual(['Ana', 'media controls: pause', 'Downloads', 'Downey'])
  expect(labels.filter(isParticipantName)).toEqual(['Ana', 'Downey'])
})
