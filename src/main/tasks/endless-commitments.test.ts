import { expect, test } from 'vitest'
import { isEndlessCommitment } from './endless-commitments.ts'

test.each([
  '每天早上提醒妈妈吃药',
  '每周三接小朋友放学',
  '定期复诊，下次体检在十月',
  'Take the blood-pressure pills after dinner',
  'She took  her evening dose',
  'Pick up the kids from school on Friday',
  'Weekly sync with the design team',
  'School pickup at 3pm',
  "Book the dentist for the child's check-up",
  'Piano lesson every Saturday',
  "Ask about the doctor's appointment",
])('"%s" never ends', (text) => {
  expect(isEndlessCommitment(text)).toBe(true)
})

test.each([
  '把不续约通知发给中介',
  '语音转录工具怎么设置才能更快',
  'Follow up with the vendor about the invoice',
  'Write up the lessons learned from the launch',
  'Send the contract to the parent company',
  'Reply to the business school alumni mail',
  'Check the clinical trial data with the vendor',
  'Share the best-practice document',
  'Send the pricing deck to Lena by Thursday',
])('"%s" ends once it is done', (text) => {
  expect(isEndlessCommitment(text)).toBe(false)
})
