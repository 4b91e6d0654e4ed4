// Tells whether a message that names no agent asks for work that agents do better: research, code and files.

import { coverOthersWords, NAMES } from './agent-names.ts'

/** The assistant's own matters. */
const OWN_MATTERS =
  /\b(?:remind(?:s|ers?)?|schedule|calendar|event|appointment|meeting|e-?mail|inbox|slack|notion|telegram|wiki|memory|remember|to-?do|task list|google ?(?:drive|docs?|sheets?)|gdrive|onedrive|dropbox|gmail)\b|提醒|日程|日历|安排.{0,6}(?:时间|会议|日程)|待办|备忘|邮件|会议|笔记|记一下|记住|[查看]一?下|谷歌(?:云盘|文档|表格)|网盘|云盘/i
const AGENT_WORK_EN =
  /\b(?:news|headlines|current events|what['’]s happening|what is happening|research|deep[ -]?dive|investigate|in[ -]depth|data analysis|analy[sz]e .{0,40}(?:data|dataset|files|codebase|logs|numbers)|dataset|stocks?|ticker|price target|forecast|outlook|market (?:trend|analysis)|technical analysis|earnings (?:report|call|analysis)|code|coding|script|files?|folder|director(?:y|ies)|repo|repository|git|github|commit|branch|refactor|debug|fix the|compile|build|deploy|install|terminal|shell|command line|npm|pip|docker|execute|write (?:a|the|some) (?:script|program|test))\b/i
const AGENT_WORK_ZH =
  /新闻|时事|资讯|热点|调研|深度研究|研究一下|深入分析|数据分析|分析.{0,10}(?:数据|股票|行情|走势|趋势|预测)|市场分析|K线|财报|分析一下|分析.{0,4}[a-z]{1,6}\b|[写改]代码|代码|脚本|文件|文件夹|仓库|安装|运行|执行|编译|部署|调试|重构|终端|命令行/i
const TELLS_TO_DO =
  /\b(?:create|make|build|write|generate|set ?up|fix|update|convert|organi[sz]e|clean|move|rename|delete|download|scan|search through)\b|^[ \t]{0,8}(?:请|帮我|给我)/im
/** A remark, such as "The door code is 4711" or 我买了股票, asks for no work. */
const REMARK =
  /^\P{L}*(?:(?:i|we|he|she|they|my|our|the|this|that|it|there)\b(?!.*\b(?:want|need|like|looking for|please)\b)|(?:我们?|他们?|她|这|那)(?!.*[想要帮请查]))[^?？]*$/iu
const LONG_MESSAGE = 600

const hasSignal = (text: string) => AGENT_WORK_EN.test(text) || AGENT_WORK_ZH.test(text)
const NAME = new RegExp(`(?<![a-z0-9])(?:${NAMES})(?![a-z0-9])`, 'gi')

export function looksAgentish(text: string): boolean {
  // "Claude Code" is a name and speaks of no code.
  const own = coverOthersWords(text).replace(NAME, ' ')
  if (OWN_MATTERS.test(own) || (own.length < LONG_MESSAGE && REMARK.test(own))) return false
  return hasSignal(own) || (own.length > LONG_MESSAGE && TELLS_TO_DO.test(own))
}
