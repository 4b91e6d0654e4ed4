import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { newTurn } from '../../../testing/turn.ts'
import { sourcesOf } from './sources.ts'

/** A long page, which has some of the words of every reply. */
const talk = (name: string) => readFileSync(`stand-ins/conversations/${name}.txt`, 'utf8').slice(0, 2000)

const PAGES: Record<string, string> = {
  'Gate outage': talk('3-gate-outage'),
  'One on one': talk('5-one-on-one-lena'),
  'Harborline pricing':
    'The pilot costs 4,000 a month for three depots, billed in advance. On-site training is extra, at 900 a day.',
  'Kestrel contract': 'The kestrel contract ends in May.',
  'Parking rules': 'The pilot lot is closed on Mondays; visitors park in the street.',
  'Harborline pilot':
    '…because the €18,000 named last week are more than Ines can sign for. Hamburg is offered in the place of Gdansk, where…',
  Journal:
    'Call with Lena about the offer, then lunch with Tom. Set a reminder for the tax return. Team at 10:00.',
  产品周会: 'Q4 路线图定了：先做离线模式，再做日历同步。王小明负责测试。',
}

function turnFor(userText: string) {
  const pages = Object.entries(PAGES).map(([title, text]) => {
    return { title, wiki: 'default', relPath: `wiki/${title}.md`, words: `- [${title}] ${text}` }
  })
  return newTurn({ userText, pages })
}

test.each([
  ['when does the kestrel contract end?', 'In May.', ['Kestrel contract']],
  [
    'what does the pilot cost?',
    'The pilot costs 4,000 a month; on-site training is extra (900 a day).',
    ['Harborline pricing'],
  ],
  [
    'why is Hamburg in the pilot?',
    'Because Gdansk needs new gates, Hamburg is offered in its place.',
    ['Harborline pilot'],
  ],
  ['试点多少钱？', '每月 4000，预付；现场培训每天另收 900。', ['Harborline pricing']],
  [
    'what are the terms?',
    'You pay up front: 4,000 monthly, plus 900 for each day on site.',
    ['Harborline pricing'],
  ],
  ['路线图定了什么', 'Q4 先做离线模式，然后是日历同步，测试由王小明负责。', ['产品周会']],
  [
    'what did the product meeting decide?',
    'Offline mode comes first in Q4, and 王小明 does the testing.',
    ['产品周会'],
  ],
  ['btw lena has the offer now, not tom', 'Noted: Lena has the offer.', []],
  ['Who parks where?', 'I can’t tell: the “Parking rules” only speak of visitors.', ['Parking rules']],
  [
    'what is the capital of Australia?',
    'Canberra. Many take Sydney for it, since that is the largest city.',
    [],
  ],
  ['Where do visitors park?', 'In the street.', ['Parking rules']],
  [
    'How do I write a good follow-up?',
    'Keep it short: thank them for the call, name the two or three points you agreed on, and end with one clear next step and a date.',
    [],
  ],
  ['Hi! What can you do?', 'I keep your calendar in order, set reminders and look things up. Shall we?', []],
  [
    'how do I plan a good offsite with my team?',
    'Start with one goal for the day and invite only those who matter for it. Book a place with daylight, plan no more than three sessions, and leave long breaks: most decisions fall at lunch. Send the agenda a week before, with one question that everyone answers in advance.',
    [],
  ],
])('the answer to "%s" has the right sources', (asked, reply, sources) => {
  expect(sourcesOf(reply, turnFor(asked)).map(({ title }) => title)).toEqual(sources)
})

test('a reply that only mentions a person has not drawn on their page', () => {
  const text = '# Ann Keller Customer success at Fennel. - Looks after Greenfield and its growers.'
  const page = { title: 'Ann Keller', wiki: 'work', relPath: 'wiki/people/ann-keller.md', words: text }
  const turn = newTurn({ userText: 'Who books what for the trip?', pages: [page] })
  const reply =
    'Ann Keller books the van, Tom Okafor the hotel in Utrecht, and Mei Lin the ferry, all by Friday at 12:00.'
  expect(sourcesOf(reply, turn)).toEqual([])
  expect(sourcesOf('Ann Keller: she looks after Greenfield.', turn)).toMatchObject([{ title: 'Ann Keller' }])
})

test('a page that only has a number in common with a reply is no source of it', () => {
  const text = '# Greenfield pilot Forty sensors in two greenhouses. - Start: 9 November 2026'
  const page = { title: 'Greenfield pilot', wiki: 'work', relPath: 'wiki/greenfield.md', words: text }
  const asked = newTurn({
    userText: 'nadia的生日是22号',
    pages: [page, { ...page, words: 'Send the agenda by 2026-12-05' }],
  })
  expect(sourcesOf('记下了，Nadia 的生日是 12 月 22 日。', asked)).toEqual([])
  expect(sourcesOf('记下了，9 个人都来。', asked)).toEqual([])
  const reply =
    'Hi Ann, here are the prices: Basic €9 and Pro €14 per sensor, 10% off from 200 sensors, valid from January.'
  expect(sourcesOf(reply, newTurn({ userText: 'Draft the mail', pages: [page] }))).toEqual([])
})

test('after an action, only pages that the reply names are its sources', () => {
  const turn = turnFor('remind me tomorrow at 10 to call Lena about the offer')
  turn.attempts.set('schedule_task', true)
  const reply = '⏰ Reminder set: call Lena about the offer, tomorrow at 10:00.'
  expect(sourcesOf(reply, turn)).toEqual([])
  expect(sourcesOf(`${reply} The price is in “Harborline pricing”.`, turn)).toMatchObject([
    { title: 'Harborline pricing' },
  ])
})
