// The rules by which the assistant reacts to a message: it calls tools, reads their results and answers. No rule understands a
// sentence. Each only looks for the words with which people ask for one thing.

import { type Texts, textIn } from '../../../src/shared/interface-language.ts'
import { upper } from '../answers/wording.ts'
import { aboutFiles, isAboutFiles } from './attached-files.ts'
import { whatIsOn } from './calendar.ts'
import { connectGoogle, disconnectGoogle, googleStatus } from './google-connection.ts'
import { emailAfter, nextSteps, summaryToShare, whatElseIsKnown } from './hand-off.ts'
import { askForWord } from './held.ts'
import { saveToKnowledge } from './knowledge.ts'
import { aboutMeeting, admitLimits, lookUp, whatICanDo, whatIsKnown } from './look-up.ts'
import { lunarDate } from './lunar-date.ts'
import { ASKS_TO_ANSWER, ASKS_TO_MAIL, answerMail, sendMail, unreadMails } from './mails.ts'
import { changeSummary, isInMeeting, meansMeeting } from './meetings.ts'
import { doAndTell, type Move } from './move.ts'
import { deleteReminders, whatIsOpen, whatIsScheduled } from './open-matters.ts'
import {
  ASKS_TO_END,
  ASKS_TO_START,
  endRecording,
  howToRecord,
  SPEAKS_OF_RECORDING,
  startRecording,
} from './recording.ts'
import { forget, remember, takeNote } from './remembering.ts'
import { aboutRooms, ROOM } from './rooms.ts'
import { dayAndMails, eveningPreview, morningBrief, weeklyRecap } from './routines.ts'
import type { Talk } from './talk.ts'
import { weatherIn } from './weather.ts'

/**
 * One pattern in 'asks' is enough for the rule to apply. Groups that only hold alternatives
 * together must be written as (?:…), because the first capturing group with text in it becomes
 * 'what' and may go straight into a tool's arguments. The patterns must not have the flags g or y
 * either: they are shared by all messages, and exec would then start where the last match ended
 * and miss the next message.
 */
interface Rule {
  asks: RegExp[]
  /** `what` is the part of the message that the first group of the pattern has found. */
  move: (talk: Talk, what: string) => Move
}

/** A reaction that only needs one call. */
const simply =
  (name: string, args: (what: string) => Record<string, unknown>) =>
  (talk: Talk, what: string): Move =>
    doAndTell(talk, name, args(what))

/**
 * Makes a move that needs no tool, so the text ends the turn at once. The language is chosen when
 * the rule is used, not when the table is built, since it can differ from one message to the next.
 * Whatever the pattern captured is ignored.
 */
const say =
  (texts: Texts) =>
  (talk: Talk): Move =>
    textIn(talk.language, texts)

/** Answers a "yes". If it had approved anything, the application would have carried that out before asking the model. */
function agree({ before, language }: Talk): string {
  // Searches all earlier messages, not only the last one, for the sentence that asks for a
  // go-ahead. If it isn't there, the "yes" was only a friendly word, for example after a plain
  // answer, and a short reply is enough.
  if (!before.some(({ text }) => text.includes(askForWord(language))))
    return textIn(language, { en: 'All right.', zh: '好的。' })
  // A go-ahead was asked for at some point, so the user may believe that this "yes" sets something
  // off. The answer makes clear that it doesn't, and no tool is called here, because the "yes"
  // itself doesn't say what to do.
  return textIn(language, {
    en: 'Nothing waits for your go-ahead any more. Tell me again what to do.',
    zh: '现在没有等你确认的事了。要做什么，再跟我说一遍。',
  })
}

/** Each rule has English and Chinese patterns. The first rule that matches the message is used. */
const RULES: Rule[] = [
  {
    asks: [/^(?:please )?(?:connect|set up) (?:my )?google/i, /^(?:帮我)?(?:设置|连接)(?:我的)? ?google/i],
    move: connectGoogle,
  },
  { asks: [/google workspace connection status/i, /google workspace 的连接状态/i], move: googleStatus },
  {
    asks: [/\b(?:sign out of|disconnect) google/i, /(?:退出|断开) ?(?:google|谷歌)/i],
    move: disconnectGoogle,
  },
  { asks: [/morning briefing/, /早间简报/], move: morningBrief },
  { asks: [/look at tomorrow/, /说说我明天/], move: eveningPreview },
  { asks: [/recap of my week/, /这一周的回顾/], move: weeklyRecap },
  { asks: [ASKS_TO_MAIL], move: sendMail },
  { asks: [/\b(?:write|draft)\b.* minutes\b/i, /(?:写|起草|整理).*纪要/], move: summaryToShare },
  {
    asks: [
      /\b(?:write|draft)\b(?=.*\b(?:follow(?:ing)?|after|meeting|call)\b).* e-?mail\b/i,
      /写(?=.*(?:跟进|会)).*邮件|起草.*邮件/,
    ],
    move: emailAfter,
  },
  {
    asks: [/^(?:please |can you |could you )?(?:write|draft|send)\b.* e?-?mail\b/i, /写.*邮件/],
    move: say({
      en: 'What should it say? Tell me like this: “Mail Ben that I am late”.',
      zh: '写什么？可以这样说：「给 Ben 发邮件说我晚点到」。',
    }),
  },
  {
    asks: [ASKS_TO_ANSWER],
    move: answerMail,
  },
  { asks: [/\bcalendar\b.*\be?-?mails?\b/i, /(?:日程|日历).*邮件/], move: dayAndMails },
  {
    asks: [
      /\b(?:unread|new|read|check) (?:my )?(?:e-?)?mails?\b|\bmy inbox\b|^(?:connect|set up) (?:my )?(?:gmail|e?-?mail)/i,
      /(?:未读|新|[读看查]一?下?(?:我的)?)邮件|收件箱|^(?:设置|连接)(?:我的)? ?(?:gmail|邮箱)/i,
    ],
    move: unreadMails,
  },
  { asks: [/\bfollow up on the meeting\b|\bwhat should i do next\b/i, /接下来.*做什么/], move: nextSteps },
  { asks: [/\blook through my other meetings\b/i, /在我的其他会议/], move: whatElseIsKnown },
  {
    asks: [
      /^(?:hi|hello|hey|good (?:morning|afternoon|evening))\b[\s\w]{0,10}[!.]*$/i,
      /^(?:你好|您好|早上好|晚上好)[\s!！。]*$/,
    ],
    move: say({ en: 'Hello! What can I do for you?', zh: '你好！有什么可以帮你的？' }),
  },
  {
    // The application has already noted the language, and tells it with each message.
    asks: [
      /^(?:please )?(?:speak|answer|reply|talk)\b(?: to me)?(?: in)? (?:english|chinese)\b(?: (?:to me|please|from now on))*[.!]*$/i,
      /^(?:请)?(?:用|说|讲)(?:简体|繁体)?(?:中文|英文|英语|汉语|普通话)(?:回答|回复|说)?(?:我|吧)?[。！]*$/,
    ],
    move: say({ en: 'All right.', zh: '好的。' }),
  },
  {
    asks: [/^(?:thanks?|thank you|great|perfect)\b.{0,20}$/i, /^谢谢.{0,4}$/],
    move: say({ en: "You're welcome.", zh: '不客气。' }),
  },
  {
    asks: [
      /^(?:no\b.{0,20}|never mind|leave it|cancel(?: that| it)?|(?:please )?(?:don['’]?t|do not)(?! (?:let me )?forget| record)\b.*)[.!]*$/i,
      /^(?:(?:不用|不要|别(?![忘录人的])|算了|先不)(?!录).*|取消[吧。！]*)$/,
    ],
    move: say({
      en: 'All right, everything stays as it is, and so do the reminders that are set.',
      zh: '好的，那就不动，已经设好的提醒也照旧。',
    }),
  },
  {
    asks: [/^(?:yes|ok|okay|sure)\b.*\bbut\b/i, /^(?:好的?|可以|行)[，,].*(?:但|不过|先)/],
    move: say({
      en: 'Then I leave it for now. Tell me once more what to do, with the change in it.',
      zh: '那我先不做。把要做的事连同改动再说一遍吧。',
    }),
  },
  {
    asks: [/^(?:yes|ok|okay|sure|go ahead|do it)\b.{0,12}$/i, /^(?:好的?|可以|行|嗯)[，,。！!]?.{0,4}$/],
    move: agree,
  },
  {
    asks: [
      /\bwhat can(?:['’]?t|not)? you do\b|\bare you\b|\b(?:which|what) model are\b|\blanguage model\b|^help(?: me)?\b[.!]*$/i,
      /你(?:不?能|不?会|可以)(?:做|干|帮).*什么|你是|(?:什么|哪个|语言)模型/,
    ],
    // One answer serves questions about abilities, about the model and a bare call for help. The
    // pattern for help is tied to both ends of the message, so 'Help me!' gets this list, but
    // 'Help me plan the week' goes on to the rules below. The suggestions are questions in the
    // user's own voice, so they have to be worded such that the assistant understands them when
    // they come back as a message. Keep them in step with the patterns in this table.
    move: (talk) =>
      `${whatICanDo(talk)}\n\n${textIn(talk.language, {
        en: ">>> What was decided in the last meeting?\n>>> What's on my calendar?\n>>> Remind me to take a break",
        zh: '>>> 上次会议决定了什么？\n>>> 我的日历上有什么？\n>>> 提醒我休息一下',
      })}`,
  },
  {
    asks: [
      /\b(?:save|write|file|ingest|add (?:this|the|it)\b.*\b(?:in)?to)\b.*\bknowledge\b|\bsave\b.*\bpage\b|\b(?:write|create|make) (?:a |the )?(?:new )?page (?:about|on|for|called|named|that says)\b/i,
      /[存加][进入到].*知识|写一?个?页/,
    ],
    move: saveToKnowledge,
  },
  {
    asks: [
      /\bwhat do you (?:know|remember) about me\b|\bwhat(?:['’]s| is) my name\b|\bwho am i\b/i,
      /你(?:对我)?(?:了解|知道|记得)我?(?:什么|多少|哪些)|我叫什么|我是谁/,
    ],
    move: whatIsKnown,
  },
  {
    asks: [
      /^(.+?)[,.;] (?:please )?(?:put|add) (?:it|this|that) (?:to|on) my (?:to-?do list|to-?dos?|list|pad)[.!]?$/i,
    ],
    move: simply('add_todo', (what) => ({ text: upper(what) })),
  },
  {
    asks: [
      /\b(?:add|put)\b(?: a| an)? ?(?:to-?do|sticky note)?:? (.+?)(?: (?:to|on) my (?:to-?do list|to-?dos?|list|pad))?[.!]?$/i,
      /^(?:i (?:need|have) to|don['’]?t (?:let me )?forget to) (.+?)[.!]?$/i,
      /(?:加|记|添加)(?:一?[个条])?(?:待办|便签)[:：，, ]*(.+)|^别忘了?(.+)/,
    ],
    // In 'Add "buy milk" to my to-dos for tomorrow', the day stands behind the list.
    move: simply('add_todo', (what) => ({
      text: upper(what.replace(/^"([^"]+)"| (?:to|on) my (?:to-?do list|to-?dos?|list|pad)\b/gi, '$1')),
    })),
  },
  {
    asks: [
      /\b(?:tick off|i(?:'ve| have)? (?:done|finished|bought)|mark) (?:the |my )?(.+?)(?: as done)?[.!]?$/i,
      /(.+)(?:做完了|完成了|买了|买好了)/,
    ],
    move: simply('complete_todo', (todo) => ({ todo })),
  },
  {
    asks: [
      /^(?:please |can you |could you )?(?:remember(?: that)?|note(?: down)? that) (?!what |how |who |the (?:decision|summary|result))(.+?)\??$/i,
      /^(.+?),? (?:please )?remember (?:that|this|it)[.!]?$/i,
      /^((?:please )?call me (?!(?:back|later|now|soon|today|tomorrow|tonight)\b)[\p{L}'’-]+)(?: from now on| please)*[.!]*$/iu,
      /^(?:请)?记(?:住|一?下)[:：，, ]?(.+)/,
      /^((?:以后|请)*叫我(?!起床|怎么)[^，。！？?]{1,8})[。！]*$/,
    ],
    move: remember,
  },
  { asks: [/^(?:please )?forget (?:that |about )?(.+)/i, /^(?:请)?(?:忘掉|忘了|别记)(.+)/], move: forget },
  {
    asks: [
      /\b(?:cancel|delete|remove|drop|clear) (?:all )?(?:of )?(?:my |the )?reminders[.!?]*$/i,
      /(?:取消|删掉|删除|清空)(?:我的)?(?:所有|全部)的?提醒|提醒(?:全部?|都)(?:取消|删|清)/,
    ],
    move: deleteReminders,
  },
  {
    asks: [
      /\b(?:cancel|delete|remove|drop) (?:my |the )?(?:reminder|routine)s? (?:to |about |for |of )?(.+?)[.!]?$/i,
      /\b(?:cancel|delete|remove|drop) (?:my |the )?(.+?) (?:reminder|routine)[.!]?$/i,
      /(?:取消|删掉|删除)(.+?)的?提醒/,
    ],
    move: simply('cancel_scheduled_task', (task) => ({ task })),
  },
  {
    asks: [
      /\brun (?:my |the )?(.+?)(?: routine| task)?(?: right)? now\b/i,
      /(?:马上|现在|立即)(?:运行|跑)(?:一[下次])?(.+)/,
    ],
    move: simply('run_scheduled_task', (task) => ({ task })),
  },
  {
    asks: [
      /\b(?:on the web|online|search the web|who won|headlines|(?:latest|today's) (?:\w+ )?news|in the news|share price)\b/i,
      /\b(?:fix|debug|refactor|run|write|analy[sz]e)\b.*\b(?:code|scripts?|tests|folder|repo|logs)\b/i,
      /上网|网上|谁赢了|新闻|股价|代码|脚本/,
    ],
    move: simply('delegate_to_agent', () => ({ reason: 'It has to be looked up on the web.' })),
  },
  {
    asks: [/\b(?:meeting )?rooms?\b|会议室/i, new RegExp(`(?:\\bbook\\b|订).*${ROOM.source}`, 'i')],
    move: aboutRooms,
  },
  { asks: ASKS_TO_START, move: startRecording },
  { asks: ASKS_TO_END, move: endRecording },
  { asks: SPEAKS_OF_RECORDING, move: howToRecord },
  {
    asks: [
      /^how (?:do|can) i (?:add|change|connect|delete|dictate|edit|export|import|invite|search|set|share|turn|use)\b/i,
      /^(?:怎么|如何|怎样)(?:才能|能)?(?:添加|改|连接|删|听写|导|邀请|搜|设置|分享|用)/,
    ],
    move: say({
      en: '“Get help” in the menu of your account shows what Ombrel can do, and how.',
      zh: '账号菜单的「获取帮助」里写着 Ombrel 能做什么、怎么做。',
    }),
  },
  {
    asks: [
      /\b(?:change|replace|rewrite|correct) the summary\b.*?(?: to:|:| to )\s*([\s\S]+)/i,
      /(?:纪要|摘要)改[成为][:：]?([\s\S]+)/,
    ],
    move: changeSummary,
  },
  {
    // What would change something, but has no rule above. The rules below only look things up.
    asks: [
      /^(?:please |can you |could you )*(?:(?:add|book|cancel|change|clear|delete|edit|invite|move|post|remove|rename|reschedule|send(?! me)|share|translate)\b|(?:create|make)\b(?!.*\b(?:summar|minutes|recap|list))|(?:open|order|schedule|set|update) (?:an?|the|my|our)\b|call (?!with|about|notes|on)\w)/i,
      /^(?!.*(?:[?？吗谁哪几]|什么)).*(?:新建|创建|建一?个|删|清空|取消|改[到成]|推迟|移到|邀请|发[给到]|预订|安排一|翻译)/,
    ],
    // The place in the table matters. 'Reschedule the meeting with Ben' also contains a word of
    // the meeting rule near the end, which would answer with a look-up as if nothing had been
    // asked for. The exceptions in the pattern work the other way: 'Send me the agenda' and
    // 'Create a summary of the meeting' only want to read something, so they pass on to the rules
    // below. The pattern captures nothing, and only the talk is handed on.
    move: (talk) => admitLimits(talk),
  },
  {
    asks: [
      /\b(?:my|what|which|any) (?:reminders|routines)\b|\bscheduled tasks\b/i,
      /(?:有哪些|我的)(?:提醒|定时任务)/,
    ],
    move: whatIsScheduled,
  },
  {
    asks: [
      /\b(?:calendar|schedule|agenda)\b|\bdo i have (?:anything|something|time|today|tomorrow)\b|\bam i (?:free|busy)\b|\bwhat(?:'s| is) (?:on )?(?:today|tomorrow)\b/i,
      /日历|日程|[今明后]天有什么(?:会|安排)/,
    ],
    move: whatIsOn,
  },
  {
    asks: [
      /follow up on|\b(?:my|what|which|any) (?:to-?dos|list)\b|still open|\bwhat did i promise\b/i,
      /要跟进|待办有|(?:哪些|什么|我的|看看?)待办|还没完成|我.*(?:答应|承诺)了?(?:什么|啥|哪些)/,
    ],
    move: whatIsOpen,
  },
  {
    asks: [
      /\b(?:weather|rain|snow|cold|warm)\b.*?\bin ([\p{L} ]+?)(?: (?:today|tomorrow|this \w+))?\W*$/iu,
      /(?:今天|明天|这周)?(?!今天|明天|这周)(\p{Script=Han}{2,4}?)(?:的|今天|明天|这周)*天气/u,
    ],
    move: weatherIn,
  },
  {
    asks: [/\bweather\b/i, /天气/],
    move: say({
      en: "For which place? Ask me, for example: “What's the weather in Berlin?”",
      zh: '哪个城市？比如：「北京天气怎么样？」',
    }),
  },
  { asks: [/lunar/i, /农历/], move: lunarDate },
  {
    asks: [/\bprepare me for .*?\b(?:with|about) (.+?)\W*$/i],
    // Looks up only the subject: 'Prepare me for the talk about the budget.' becomes the question
    // 'the budget', without the full stop. The copy leaves the talk itself unchanged and keeps its
    // calls and language, so results of earlier rounds are still found. With both words in the
    // message, the first one counts: 'with Ben about the budget' gives 'Ben about the budget'. The
    // rule has to stand before the one for meetings, which would also take a message with 'call'
    // or 'meeting' in it.
    move: (talk, about) => lookUp({ ...talk, question: about }),
  },
  {
    asks: [
      /\bwhat did \w+ (?:say|think|want)\b|说了(?:什么|啥)/i,
      /\b(?:meetings?|call|decided?|agreed?|action items?|summar\w+|promised?|did i miss)\b/i,
      /会议|会上|[的次]会|决定|行动项|纪要|承诺|总结|错过/,
    ],
    move: aboutMeeting,
  },
  {
    asks: [
      /^((?:i(?:'m| am| work| live| moved| prefer| like| love)|my)\b.*[^?])$/i,
      /^(我(?:是|在|住|叫|喜欢).*[^？?吗])$/,
    ],
    move: takeNote,
  },
]

/**
 * Decides on the next step from the talk alone and keeps nothing between requests. When a move
 * returns calls, the next request brings the same question with their results, so the same rule is
 * found again and its move carries on from there. A move must therefore look at the calls made so
 * far before it asks for more, or it would ask for the same thing again.
 */
export function byRule(talk: Talk): Move {
  // Attached files come before all rules, because a question about a file can contain words that
  // some rule looks for. The word 'knowledge' is the exception: with it, a message such as 'Save
  // this to Knowledge' has to reach the rule that saves, rather than get an answer about the file.
  if (isAboutFiles(talk) && !/knowledge|知识/i.test(talk.question)) return aboutFiles(talk)
  // The order of the table decides between rules that both fit, so a narrow rule has to stand
  // above a broad one. 'What's the weather in Berlin?' fits both rules for the weather, and if the
  // general one came first, it would ask for the place that the user has just named. Likewise,
  // '取消所有提醒' must meet the rule that deletes all reminders before the one that would take '所有' for
  // the name of a single one.
  for (const { asks, move } of RULES) {
    // Tries the patterns in the order of the list and keeps the first match, so its groups are the
    // ones used even if a later pattern fits too. If none fits, the result is undefined and the
    // loop goes on to the next rule.
    const found = asks.map((words) => words.exec(talk.question)).find((one) => one !== null)
    // Skips the whole match at index 0 and takes the first group with text in it, since in a
    // pattern with alternatives the groups of the unused ones are undefined. For '别忘了买牛奶', the
    // first group of the to-do pattern is undefined and the second holds '买牛奶', which becomes the
    // note. A pattern without groups gives an empty text.
    if (found) return move(talk, found.slice(1).find(Boolean) ?? '')
  }
  // No rule fits, yet each message still gets a move. During a meeting, or if the words point to
  // one, the question is taken to be about that meeting. Otherwise, it becomes a general look-up.
  return isInMeeting(talk) || meansMeeting(talk) ? aboutMeeting(talk) : lookUp(talk)
}
