// Words that tell what kind of work a message asks for.

import { coverOthersWords } from './agent-names.ts'

const REVIEW_WORDS =
  'review|审[一查核]?[一下]?|复核|检查|把关|过一遍|看看|看一下|看下|评审|点评|挑[一下]?毛病|说[的得]对(?:不对|吗)?|对不对|靠谱吗|有没有问题|同意|agree|\\bis (?:.{1,12} )?(?:right|correct)\\b|(?:correct|right)\\?'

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
const SHORT_MESSAGE = 60

/** Whether a message asks for a judgement and doesn't say of what. One with a link does. */
export const isBareReview = (text: string) =>
  text.trim().length <= SHORT_MESSAGE && STRICT_REVIEW.test(text) && !/https?:/i.test(text)

/** A whole message that only asks for a judgement of what stands above it, such as "Is that right?" and 你怎么看. */
export const JUDGES_IT =
  /^\P{L}*(?:(?:please|can you|could you|so|and)\P{L}+)?(?:(?:is|was|are) (?:that|this|it|all that)(?: all| really)? (?:right|correct|true|ok(?:ay)?|good)|(?:do|would) you agree(?: with (?:that|this|it))?|what do you (?:think|say)(?: (?:of|about) (?:that|this|it))?|(?:double[- ]?)?check (?:that|this|it)|verify(?: (?:that|this|it))?|(?:a |your )?second opinion|your (?:take|opinion|view)|(?:这个?|这样|那)?(?:对吗|对不对|正确吗|有没有问题|有问题吗|没问题吧)|你(?:觉得|认为)(?:呢|怎么样|如何|对吗|对不对)|你(?:怎么看|同意吗)|(?:帮我|帮忙|再)?(?:检查|核对|核实|确认)一?[下遍])(?:\P{L}+please)?\P{L}*$/iu

const SPEAKS_OF_EARLIER =
  /刚才|刚刚|上一?次|上面|之前|那个(?:结果|回答|改动|方案)|前面|说[的得]|的(?:说法|结论|回答|方案|分析)|previous|\blast\b|earlier|above|that (?:result|answer|change|diff)|what .{1,12} (?:did|wrote|changed|said)|\b(?:claude|codex|antigravity|agy|gemini|cursor)['’]?s (?:answer|take|version|reply)/i

/** Whether a text speaks of what an agent has done before. */
export const speaksOfEarlier = (text: string) => SPEAKS_OF_EARLIER.test(text)

const WRITES =
  /写一?[个份段句些]|写[成进到出上]|实现|重构|新建|创建|修复|修改|改[成掉]|改一下|改写|加一?[个上条行段句些点]|加[入到]|加\s+[a-z]|补[上充]|补一?[个下段]|删掉|删除|生成|[加写]注释|docstring|重命名|改名|替?换成|拆分|合并到|\b(?:fix|implement|(?:re)?write|refactor|create|change|edit|remove|rename|migrate|delete)\b|\badd\b(?!-)|\b(?:build|update|document)\s+(?:the|this|an?|my|our|each|all|some)\b/i
const SURELY_WRITES = /实现|重构|新建|创建|修复|修改|改[成掉]|\b(?:implement|refactor|create|fix|rewrite)\b/i
const ANALYSES =
  /分析|评估|对比|比较|好不好|怎么样|如何|为什么|为啥|看看|看一下|什么意思|哪些|是什么|研究|调研|review|compare|analy|explain|summar|research|tell me|which|why|how does|read the|what(?:'s| is| are| was| does| do| did)/i
/** "Don't change anything", 不要修改文件. */
const WRITES_NOTHING =
  /(?:不要|别|不用|无需|不必|不能|不许|禁止|先不|不)[^，。,.;；\n]{0,6}(?:写|改|修|删|动|加|建)[^，。,.;；\n]{0,6}|(?:\b(?:don['’]?t|do not|never|without|no need to|not)\s+(?:\w+\s+){0,2}(?:fix|implement|writ|refactor|creat|chang|edit|remov|renam|migrat|delet|add|build|updat)\w*)/gi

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
