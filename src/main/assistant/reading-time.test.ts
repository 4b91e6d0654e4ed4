import { testReadingTime } from '../../testing/hostile-texts.ts'
import { useLocalPrograms } from '../../testing/local-programs.ts'
import { newTurn } from '../../testing/turn.ts'
import { noteSection, withNoteSectionReplaced } from '../meetings/note-sections.ts'
import { proposalCard } from './approvals/card.ts'
import { goesFurther } from './approvals/read-card.ts'
import { isSameAction } from './approvals/superseded.ts'
import { shortenOldBriefs } from './conversation/history-window.ts'
import { langMismatch, pickReplyLang } from './conversation/reply-language.ts'
import { mayWantAnotherLanguage } from './conversation/requested-language.ts'
import { searchActions } from './recall/action-log.ts'
import { formatEarlierChat, searchEarlierChat } from './recall/earlier-chat.ts'
import { hasLeakedCall, splitReply, withoutLeakedCall, withoutPartLabels } from './reply/reply-blocks.ts'
import { sourcesOf } from './reply/sources.ts'
import { inPlainForm, othersWordsIn, parseSkillCall } from './skills/skill-calls.ts'
import { badLocalTime } from './tools/schedules/schedule-timing.ts'

useLocalPrograms()
const NOW = Date.parse('2026-10-09T12:00:00Z')

testReadingTime({
  'a question about earlier chat': async (text) => {
    const window = { from: 0, to: NOW, hint: '' }
    return formatEarlierChat(await searchEarlierChat(text, [{ at: 0, user: text, reply: text }], window))
  },
  'a question about what the assistant has done': (text) =>
    searchActions(text, [
      { at: 0, tool: 'add_todo', what: text, result: text, quotesOthers: false, quotesMail: false },
    ]),
  'the result of a scheduled task': (text) =>
    shortenOldBriefs([
      { role: 'system', content: `⏰ ${text}`, ts: 0 },
      { role: 'assistant', content: text, ts: 1 },
    ]),
  'the time of a reminder': (text) => [
    badLocalTime({ atLocal: text }),
    badLocalTime({ atLocal: `2026-10-09 ${text}` }),
  ],
  'a reply and the pages behind it': (text) => {
    const page = { title: 'a', wiki: 'a', relPath: 'a', words: text }
    return sourcesOf(text, newTurn({ pages: [page] }))
  },
  'a card and what the model has read': (text) => {
    const pages = [{ title: 'a', wiki: 'a', relPath: 'a', words: text }]
    const call = { name: 'add_todo', args: { text: text.slice(0, 30_000) } }
    return goesFurther(call, newTurn({ said: ['a'], chat: [text], shown: [text], read: [text], pages }))
  },
  'a message': (text) => [pickReplyLang([text, `用${text}`]), mayWantAnotherLanguage([text])],
  "the assistant's reply": (text) => [
    splitReply(text),
    splitReply('```memory '.repeat(3000) + text),
    hasLeakedCall(text),
    withoutLeakedCall(text),
    withoutPartLabels(text),
    langMismatch('zh', text),
  ],
  'a section of the notes': (text) => withNoteSectionReplaced(`## a\n${text}`, noteSection('a', text)),
  'a call of a skill': (text) => {
    const args = { skill_id: text, tool_name: `+${text}`, arguments: { helper: text, service: text } }
    return [
      inPlainForm({ name: text, args: {} }),
      othersWordsIn(parseSkillCall({ name: 'call_skill', args })!),
      othersWordsIn(parseSkillCall({ name: 'gws__run', args: args.arguments })!),
      othersWordsIn(parseSkillCall({ name: 'call_skill', args: { ...args, tool_name: 'list' } })!),
    ]
  },
  'actions that need approval': (text) => {
    const args = { text, title: text, instruction: text, spec: { kind: text }, raw: text, [text]: [text] }
    const calls = ['add_todo', 'schedule_task', text].map((name) => ({ name, args }))
    return [
      calls.map((call) => proposalCard([{ ...call, id: 'abcdefgh' }], 'en')),
      isSameAction(calls[0]!, { name: 'add_todo', args: { text: `${text}x` } }),
    ]
  },
})
