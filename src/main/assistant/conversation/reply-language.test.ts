import { expect, test } from 'vitest'
import { chatReplyLanguage, langLine, langMismatch, pickReplyLang, textLang } from './reply-language.ts'
import { mayWantAnotherLanguage, requestedReplyLang } from './requested-language.ts'

test.each([
  ['cladue看gmial', 'zh'],
  ['你用claude 把', 'zh'],
  ['用 Claude Code review 这个 PR', 'zh'],
  ['帮我 check 一下 the deadline', 'zh'],
  [`总结 https://example.com/${'a'.repeat(200)}`, 'zh'],
  ['ask 王总 about the budget', 'other'],
  ['Can you summarise the 会议纪要 from yesterday?', 'other'],
  ['summarise this doc', 'other'],
  ['会議の要約をお願いします', 'other'],
  ['회의 요약해 줘', 'other'],
  ['👍 12:30', null],
])('%j is written in %s', (text, lang) => expect(textLang(text)).toBe(lang))

test.each([
  ['Please reply in Chinese', 'zh'],
  ['can you speak Chinese?', 'zh'],
  ['English please', 'en'],
  ['in English', 'en'],
  ['switch back to English', 'en'],
  ['write back in French', 'fr'],
  ['switch to Japanese from now on', 'ja'],
  ['说中文', 'zh'],
  ['中文回答', 'zh'],
  ['请用德語', 'de'],
  ['用简体中文回答', 'zh'],
  ['Please answer in Simplified Chinese', 'zh'],
  ['speak English to me', 'en'],
  ['以后用英文回答我', 'en'],
  ['用粤语讲', 'yue'],
  ['can you answer everything in French, please?', 'fr'],
  ['你能说英文吗', 'en'],
  ['From now on, please reply in English and keep it short', 'en'],
  ['我们用中文聊吧', 'zh'],
  ['回复都用英文', 'en'],
  ['reply in 中文', 'zh'],
  ['以后用 English 回答', 'en'],
  ['My English is bad, please use Chinese', 'zh'],
  ['From now on, English', 'en'],
  ["I'd rather talk in English", 'en'],
  ['use chinese pls', 'zh'],
  ['Stop using Chinese, reply in English', 'en'],
  ['I need your answers in English', 'en'],
  ['Would you mind speaking French?', 'fr'],
  ['现在开始用英文', 'en'],
  ['回答请用中文', 'zh'],
  ['我比较习惯中文，用中文回我', 'zh'],
  ['不要说英文了，说中文', 'zh'],
  // Another text should be in that language, or the user doesn't want it.
  ['Write an email to Lena in English', null],
  ['帮我用英文写一封邮件', null],
  ['翻译成英文', null],
  ['不要用英文回答', null],
  ['don’t reply in English', null],
  ['what did we decide about the English launch', null],
  // The language belongs to a person or a thing that the user mentions.
  ['talk to the German team tomorrow', null],
  ['Reply to Lena in German', null],
  ['do our customers speak Dutch?', null],
  ['use the English version', null],
  ['can you use Spanish names for the files?', null],
  ['这个用英文怎么说', null],
  ['用英文回复他', null],
  ['给客户的回复用 English', null],
  ['他说德语吗', null],
  ["yesterday's meeting was in English, sum it up", null],
  ['昨天的会是用英文开的，总结一下', null],
  ['客户都说英文，帮我准备一下', null],
  ['Ben asked me to answer in German', null],
  ['We talk in English at work', null],
  ['Anna called me in German. Should I answer in German?', null],
  ['Remind me to call Berlin and speak German', null],
  ['And in English?', null],
  ["I'd like Thai", null],
  ['英文好了吗', null],
  ['我要用英文回答吗', null],
  ['明天的演讲我要说英文', null],
  // Only this one answer should be in that language.
  ['Sum up the call in English', null],
])('%j asks for all later answers in %s', (text, lang) => expect(requestedReplyLang(text)).toBe(lang))

test.each([
  [['Sum up the call in English'], true],
  [['用中文告诉我今天的日程', 'and tomorrow?'], true],
  [['Antworte ab jetzt auf Englisch', 'Was steht morgen an?'], true],
  [['英語で答えてください'], true],
  [['翻译一下'], true],
  [['Translate the offer', 'German'], true],
  // What was asked for in plain words is known.
  [['Sum up the call in English', 'Answer in Chinese', 'and tomorrow?'], false],
  [['What did we decide about the medicine?'], false],
])('after %j, the model decides about the language: %s', (messages, isLeftToModel) => {
  expect(mayWantAnotherLanguage(messages)).toBe(isLeftToModel)
  expect(langLine('zh', messages).includes('Write the ENTIRE reply in Chinese')).toBe(!isLeftToModel)
})

test.each([
  [['帮我看一下日程', '明天几点开会', 'ok thanks'], 'zh', '明天几点开会'],
  [['summarise this doc', 'who is 王芳 in the team?', '好的'], 'other', 'who is 王芳 in the team?'],
  [['会议纪要发我', 'and the action items?'], 'other', 'and the action items?'],
  [['what now', 'and then', 'ok', '好的', '谢谢', '👍', 'thanks'], 'zh', '谢谢'],
  [['用英文回答', '明天呢', '后天呢'], 'en', '用英文回答'],
  [['用英文回答', '明天呢', '还是说中文吧'], 'zh', '还是说中文吧'],
  [['write the email in English', '好的', '谢谢'], 'zh', '谢谢'],
  [[], 'other', ''],
])('after %j the reply is in %s', (messages, lang, sample) => {
  expect(pickReplyLang(messages)).toEqual({ lang, sample })
})

test('a "yes" does not show the language of a chat', () => {
  const chat = (...messages: string[]) =>
    messages.map((content, ts) => ({ role: 'user' as const, content, ts }))
  expect([chatReplyLanguage(chat('明天几点开会', 'yes')), chatReplyLanguage(chat('ok'))]).toEqual([
    'zh',
    null,
  ])
})

test.each([
  ['Into which language?', 'German', 'other'],
  ['翻成什么语言？', '用英文', 'zh'],
  ['Done.', 'German', 'de'],
])('after "%s", "%s" leaves the chat in the language %s', (content, language, lang) => {
  const first = lang === 'zh' ? '把这段话翻一下' : 'Translate the offer'
  const rows = [
    { role: 'user' as const, content: first, ts: 1 },
    { role: 'assistant' as const, content, ts: 2 },
    { role: 'user' as const, content: language, ts: 3 },
  ]
  expect(chatReplyLanguage(rows)).toBe(lang)
})

test('a reply in the wrong language is noticed, unless it is very short; code and links do not count', () => {
  const chinese = '好的，我已经把会议纪要发给 Lena 了，她明天上午会回复你，下午我们再看一次预算。'
  const english = 'Done: I have sent the minutes to Lena, who will answer tomorrow morning.'
  const wrongIn = (reply: string) =>
    (['zh', 'yue', 'en', 'other', 'ja', 'ko'] as const).filter((lang) => langMismatch(lang, reply))
  expect(wrongIn(chinese)).toEqual(['en', 'other', 'ja', 'ko'])
  expect(wrongIn(english)).toEqual(['zh', 'yue', 'ja', 'ko'])
  expect(wrongIn('会議の要約をお送りしました。明日の午前中に返事が来ます。')).toEqual(['zh', 'yue', 'ko'])
  expect(wrongIn('好的，发了。')).toEqual([])
  expect(wrongIn(`好的。\n\`\`\`memory\n${english}`)).toEqual([])
  expect(wrongIn(`好的。\n\`\`\`\n${english}\n\`\`\`\nhttps://example.com/${'a'.repeat(40)}`)).toEqual([])
})
