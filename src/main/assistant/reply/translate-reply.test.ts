import { expect, test } from 'vitest'
import { useBareDesktop } from '../../../testing/bare-desktop.ts'
import { useFreshHome } from '../../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../../testing/local-programs.ts'
import type { ReplyLang } from '../conversation/reply-language.ts'
import { inLanguage } from './translate-reply.ts'

useFreshHome()
useLocalPrograms()
useBareDesktop()

const MODEL = 'POST /v1/deepseek/chat/completions'
const said = (content: string) => ({ body: { choices: [{ message: { content } }] } })
const chinese = '好的，我已经把会议纪要发给 Lena 了，她明天上午会回复你。'
const english = 'Done: I have sent the minutes to Lena, who will answer tomorrow.'
const asked = { asked: 'send the minutes', sample: 'send the\n minutes' }

test('a reply in the wrong language is translated', async () => {
  answer(MODEL, said(english))
  expect(await inLanguage('other', chinese, asked)).toBe(english)
  const { messages } = JSON.parse(requests.at(-1)!.body)
  expect(messages[0].content).toContain('«send the minutes»')
  expect(messages[1]).toEqual({ role: 'user', content: chinese })

  const memory = '```memory\n{"items":[{"name":"pay","body":"90k","topic":"money"}]}\n```'
  answer(MODEL, said(`${english}\n\n${memory.replace('money', 'Geld')}`))
  expect(await inLanguage('other', `${chinese}\n\n${memory}`, asked)).toBe(`${english}\n\n${memory}`)
})

test('a reply stays as it is when the translation fails', async () => {
  const chat = { asked: '把纪要发出去', sample: '把纪要发出去' }
  answer(MODEL, said(''), said('>>> 谢谢'), { status: 500 })
  for (const _ of [1, 2, 3]) expect(await inLanguage('zh', english, chat)).toBe(english)
  expect(requests.filter(({ route }) => route === MODEL)).toHaveLength(3)
})

const email = '李先生，您好！\n\n附上报价，请您过目。如有问题，请随时联系我。'

test.each<[string, ReplyLang, string, string[], string]>([
  ['the language is right', 'zh', chinese, ['明天几点开会'], ''],
  ['the user wants a text in another one', 'other', email, ['Draft a Chinese email to Mr Li'], ''],
  ['the user wants that text shorter', 'other', email, ['Draft a Chinese email to Mr Li', 'Shorter'], ''],
  ['the user has named the language when asked', 'other', email, ['Translate the mail', 'Chinese'], ''],
  ['the user wants a translation', 'zh', english, ['翻译成英文'], ''],
  ['the user has asked to answer somebody in it', 'zh', english, ['用英文回复他'], ''],
  ['only a part is in another one', 'other', `Here is the draft:\n\n${email}`, ['Write to Mr Li'], ''],
  ['only a part is in another one', 'zh', `草稿如下：\n\n${english}`, ['给 Ben 写封信'], ''],
  ['the user has written in it', 'zh', english, ['明天几点开会', '好的', 'Tell Ben that I am late'], ''],
  ['nobody has used it', 'other', chinese, ['What did we decide?'], english],
  ['the user has asked for another one', 'zh', english, ['Please reply in Chinese'], chinese],
  ['the user has asked for it in words of their own', 'en', chinese, ['Sum it up in Chinese', 'Shorter'], ''],
])('when %s, a reply in "%s" is translated only if need be', async (_, lang, reply, recent, translation) => {
  answer(MODEL, said(translation || 'never asked for'))
  const conversation = { asked: recent.at(-1)!, sample: recent[0]!, recent }
  expect(await inLanguage(lang, reply, conversation)).toBe(translation || reply)
})
