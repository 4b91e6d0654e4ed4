// Words that tell what kind of work a message asks for.

import { coverOthersWords } from './agent-names.ts'

const OPINION_WORDS =
  '说[的得]对|对不对|靠谱吗|有没有问题|同意|\\bis (?:.{1,12} )?(?:right|correct)\\b|(?:correct|right)\\?'
const REVIEW_WORDS = `review|审|复核|检查|把关|过一遍|看看|看一下|看下|评审|点评|挑[一下]?毛病|agree|${OPINION_WORDS}`

const REVIEW = new RegExp(REVIEW_WORDS, 'i')

/** Directly after a name: this agent is to judge something. */
export const REVIEW_NEXT = new RegExp(
  `^\\s*(?:来|去|帮忙|帮我|please|to|should)?\\s*(?:${REVIEW_WORDS})`,
  'i',
)

/** Whether a text asks for a judgement. "Look at" and 看看 count too. */
export const asksForReview = (text: string) => REVIEW.test(text)

/** Words that only ask for a judgement: 看看 may also mean looking something up. */
const STRICT_REVIEW = /review|审|复核|评审|点评|毛病|把关|过一遍/i
const OPINION = new RegExp(`\\bagree\\b|${OPINION_WORDS}`, 'i')
const SHORT_MESSAGE = 60

const isBare = (text: string) => text.trim().length <= SHORT_MESSAGE && !/https?:/i.test(text)

/** Whether a message asks for a judgement and doesn't say of what. One with a link does. */
export const isBareReview = (text: string) => isBare(text) && STRICT_REVIEW.test(text)

/** The same for an opinion: "is that right?" */
export const isBareQuestion = (text: string) => isBare(text) && OPINION.test(text)

const SPEAKS_OF_EARLIER =
  /刚才|刚刚|上一|上次|上面|之前|那个(?:结果|回答|改动|方案)|前面|说[的得]|的(?:说法|结论|回答|方案|分析)|previous|\blast\b|earlier|above|that (?:result|answer|change|diff)|what .{1,12} (?:did|wrote|changed|said)|\b(?:claude|codex|antigravity|agy|gemini|cursor)['’]?s (?:answer|take|version|reply)/i

/** Whether a text speaks of what was said or done before. */
export const speaksOfEarlier = (text: string) => SPEAKS_OF_EARLIER.test(text)

const LEADS = /^\s{0,8}(?:让|叫|请|麻烦|派|交给|(?:ask|have|let|get|tell)\b)/i
const TOGETHER = /一起|同时|分别|各自|都[来去看]|\b(?:both|together|each of|all of)\b/i
const WORKS =
  /分析|看看|看一?下|查|研究|调研|写|做|评估|审|总结|比较|对比|analy|review|look|check|research|write|summar|investigate|compare|draft/i

/** Whether a message asks the agents that it names to work on the same, and doesn't only speak of them. */
export const asksTeam = (text: string) => LEADS.test(text) || (TOGETHER.test(text) && WORKS.test(text))

const WRITES =
  /写一?[个份段句些]|写[成进到出上]|实现|重构|新建|创建|修复|修改|改[成掉]|改一下|改写|加一?[个上条行段句些点]|加[入到]|加\s+[a-z]|补[上充]|补一?[个下段]|删掉|删除|生成|[加写]注释|docstring|重命名|改名|替?换成|拆分|合并到|\b(?:fix|implement|(?:re)?write|refactor|create|change|edit|remove|rename|migrate|delete)\b|\breplace\b.{1,200}\b(?:with|by)\b|\badd\b(?!-)|\b(?:build|update|document)\s+(?:the|this|an?|my|our|each|all|some)\b/i
const SURELY_WRITES = /实现|重构|新建|创建|修复|修改|改[成掉]|\b(?:implement|refactor|create|fix|rewrite)\b/i
const ANALYSES =
  /分析|评估|对比|比较|好不好|怎么样|如何|为什么|为啥|看看|看一下|什么意思|哪些|是什么|研究|调研|review|compare|analy|explain|summar|research|tell me|which|why|how does|read the|what(?:'s| is| are| was| does| do| did)/i
/** "Don't change anything", "how to fix it", 不要修改文件, 怎么改. */
const WRITES_NOTHING =
  /(?:不要|别|不用|无需|不必|不能|不许|禁止|先不|不|怎么|如何)[^，。,.;；\n]{0,6}(?:写|改|修|删|动|加|建)[^，。,.;；\n]{0,6}|(?:\b(?:don['’]?t|do not|never|without|no need to|not|how to)\s+(?:\w+\s+){0,2}(?:fix|implement|writ|refactor|creat|chang|edit|remov|renam|migrat|delet|replac|add|build|updat)\w*)/gi

/** Whether a text asks for files to be written or changed. */
export function isWriteAsk(text: string): boolean {
  const own = coverOthersWords(text).replace(WRITES_NOTHING, ' ')
  return WRITES.test(own) && (SURELY_WRITES.test(own) || !ANALYSES.test(own))
}

const TEXT_WORDS =
  /总结|概括|归纳|提炼|翻译|润色|改写|写成|邮件|推文|对比|比较|summar|translat|polish|rewrite|e-?mail|tweet|thread|compare/i
const FILE_WORDS = /文件|代码|\b(?:files?|code|tests?|function|module|class|readme)\b|\w\.[a-z]{1,5}\b/i

/** Whether a task changes files. "Write an email about it" only asks for words. */
export function changesFiles(task: string): boolean {
  return isWriteAsk(task) && (!TEXT_WORDS.test(task) || FILE_WORDS.test(task))
}
