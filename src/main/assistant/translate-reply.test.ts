/*
 * Checks which replies inLanguage gives to the model for translation and which it returns
 * unchanged. The tests set up fake completions with answer and compare the returned text. The
 * first test also reads the request that went out.
 */
import { expect, test } from 'vitest'
import { useBareDesktop } from '../../testing/bare-desktop.ts'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { answer, requests, useLocalPrograms } from '../../testing/local-programs.ts'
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
  // The quotation has to stand on one line, although the sample in asked has a line break.
  expect(messages[0].content).toContain('«send the minutes»')
  expect(messages[1]).toEqual({ role: 'user', content: chinese })

  const memory = '```memory\n{"items":[{"name":"pay","body":"90k","topic":"money"}]}\n```'
  // The model also translates a value in the memory block, money to Geld. The result must still
  // say money, so the block has to be that of the original reply.
  answer(MODEL, said(`${english}\n\n${memory.replace('money', 'Geld')}`))
  expect(await inLanguage('other', `${chinese}\n\n${memory}`, asked)).toBe(`${english}\n\n${memory}`)
})

test('a reply stays as it is when the translation fails', async () => {
  // An empty text, a fragment and a status 500: in these cases the user gets the untranslated
  // reply.
  answer(MODEL, said(''), said('>>> 谢谢'), { status: 500 })
  expect(await inLanguage('zh', english, asked)).toBe(english)
  expect(await inLanguage('zh', english, asked)).toBe(english)
  expect(await inLanguage('zh', english, asked)).toBe(english)
})

test('a request for another language already holds for the answer to it', async () => {
  // The request is in English but names Chinese, so the English reply must not pass as what the
  // user wanted.
  answer(MODEL, said(chinese))
  expect(await inLanguage('zh', english, { ...asked, asked: 'Please reply in Chinese' })).toBe(chinese)
})

test('a reply is not translated when its language is right or the user has asked for a text in another one', async () => {
  answer(MODEL, said('never asked for'))
  expect(await inLanguage('zh', chinese, asked)).toBe(chinese)
  for (const wish of ['翻译成英文', '用英文回复他', 'say it in English', 'Translate this']) {
    expect(await inLanguage('zh', english, { ...asked, asked: wish })).toBe(english)
  }
})
