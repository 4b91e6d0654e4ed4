// Tells whether a message that names no agent is work for one: news, research, data, code and files. People speak of these all day,
// as in "any news from Ben?" and "did you file the report?", so only an order for such work starts an agent by itself. All other
// messages begin with the assistant, which knows the user's mail, meetings and to-dos, and hands over what needs an agent.

import { coverOthersWords, NAMES } from './agent-names.ts'

/** What the assistant looks after itself, whatever else the message speaks of. */
const OWN_MATTERS =
  /\b(?:remind(?:s|ers?)?|schedule|calendar|event|appointment|meeting|e-?mail|inbox|slack|notion|telegram|wiki|memory|remember|knowledge|notes?|to-?do|task list|google ?(?:drive|docs?|sheets?)|gdrive|onedrive|dropbox|gmail)\b|提醒|日程|日历|安排.{0,6}(?:时间|会议|日程)|待办|备忘|邮件|会议|笔记|知识库|记一下|记住|[查看]一?下|谷歌(?:云盘|文档|表格)|网盘|云盘/i

const WORK =
  /\b(?:news|headlines|current events|what(?:['’]s| is) happening|research|deep[ -]?dive|investigate|in[ -]depth|data analysis|analy[sz]e .{0,40}?(?:data|files|codebase|logs|numbers)|dataset|stocks?|ticker|price target|forecast|outlook|market (?:trend|analysis)|technical analysis|earnings (?:report|call|analysis)|code|coding|script|files?|folder|director(?:y|ies)|repo(?:sitory)?|git|github|commit|branch|refactor|debug|fix the|compile|build|deploy|install|terminal|shell|command line|npm|pip|docker|execute|write (?:a|the|some) (?:script|program|test))\b/i
const WORK_ZH =
  /新闻|时事|资讯|热点|调研|深度研究|研究一下|深入分析|分析.{0,10}数据|数据分析|股票|行情|走势|趋势|预测|市场分析|K线|财报|分析一下|分析.{0,4}?(?<![a-z])[a-z]{1,6}(?![a-z])|代码|脚本|文件|仓库|安装|运行|执行|编译|部署|调试|重构|终端|命令行/i

/** "Analyse the logs", and not "analyse what Tom said", nor "write a program for the offsite". */
const ORDERS = [
  'research|investigate|deep[ -]?dive|debug|refactor',
  'analy[sz]e (?:the|this|these) (?:\\w{1,20} )?(?:data|dataset|files|codebase|logs)',
  'fix the (?:(?:\\w{1,20} )?(?:bug|test|build|code|script)s?|.{1,40}\\w\\.[a-z]{1,5})',
  'write (?:a|the|some) (?:\\w{1,20} )?(?:script|program|test)s? (?:that|to)',
].join('|')
const ORDERS_ZH =
  '(?:调研|重构|调试)一?下|分析一?下?(?:这[个些份])?\\s?(?:数据|日志|代码|[a-z]{1,6}(?![a-z]))|[写改]一?[个段些]?(?:代码|脚本)'
/** How a message, or a part of one, begins that tells somebody to do such work. */
const ORDER = new RegExp(
  `(?:^|[.,:;!?\\n。，：；！？])\\s{0,8}(?:(?:please|now|then|(?:can|could) you|请|帮我|给我|麻烦|你|再)\\s{0,8}){0,3}(?:(?:${ORDERS})\\b|${ORDERS_ZH})`,
  'i',
)

const TELLS_TO_DO =
  /\b(?:create|make|build|write|generate|set ?up|fix|update|convert|organize|clean|move|rename|delete|download|scan|search through)\b|^[ \t]{0,8}(?:请|帮我|给我)/im
const LONG_MESSAGE = 600

const NAME = new RegExp(`(?<![a-z0-9])(?:${NAMES})(?![a-z0-9])`, 'gi')

/** "Claude Code" is a name and speaks of no code. What somebody else has written doesn't make the request longer. */
const ownWords = (text: string) =>
  coverOthersWords(text)
    .replace(NAME, ' ')
    .replace(/\ufffc+/g, ' ')

/** Whether a message is an order for such work, which goes to an agent at once. */
export const ordersWork = (text: string) => looksAgentish(text) && ORDER.test(ownWords(text))

/** Whether a message speaks of such work. */
export function looksAgentish(text: string): boolean {
  const own = ownWords(text)
  if (OWN_MATTERS.test(own)) return false
  return WORK.test(own) || WORK_ZH.test(own) || (own.length > LONG_MESSAGE && TELLS_TO_DO.test(own))
}
