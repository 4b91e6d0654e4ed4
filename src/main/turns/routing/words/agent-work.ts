// Tells whether a message that names no agent is plainly work for one: news, research, code and files. Such a message goes to an
// agent at once. For all others, the assistant's model decides, which knows the user's meetings, pages and people.

import { coverOthersWords, NAMES } from './agent-names.ts'

/** The assistant's own matters, and questions about what the user and others have said or done. */
const OWN_MATTERS =
  /\b(?:remind(?:s|ers?)?|schedule|calendar|event|appointment|meeting|e-?mail|inbox|slack|notion|telegram|wiki|memory|remember|to-?do|my (?:list|notes?|knowledge)|task list|google ?(?:drive|docs?|sheets?)|gdrive|onedrive|dropbox|gmail|attached|(?:did|do) (?:i|we|you) (?:say|decide|agree|own|have|mention|discuss)|(?:i|we) (?:said|told|decided|agreed|made|discussed))\b|提醒|日程|日历|安排.{0,6}(?:时间|会议|日程)|待办|备忘|邮件|会议|笔记|记一下|记住|知识库|附件|我们(?:说|定|聊|讨论)|公司.{0,6}新闻|谁[在负]|[查看]一?下.{0,4}(?:我的|消息)|谷歌(?:云盘|文档|表格)|网盘|云盘/i

const NEWS =
  /\b(?:latest|today['’]?s|top)\s(?:(?:ai|tech|world|business|sports?|market|financial|political|science)\s)?news\b(?! from)|\bin the news\b|\bnews (?:about|on) .{1,40}\b(?:today|this (?:morning|week))\b|\bheadlines\b|\bcurrent events\b|what(?:['’]s| is) happening in the world|(?:今[天日早]|最新|最近)[^，。]{0,12}(?:新闻|资讯|时事|热点)|头条新闻/i
const RESEARCH =
  /\bresearch (?:the )?(?:best|latest|top|markets?|competitors|options|how|which|what)\b|\bdeep[ -]?dive\b|\bmarket (?:trends?|analysis)\b|\btechnical analysis\b|调研|深度研究|深入分析|研究一下|市场分析/i
const SHARES =
  /\b(?:[Ss]tock|[Ss]hare) price\b(?! list)|\b[Ss]tocks? (?:outlook|market|forecast|do|doing|today)\b|\bprice target\b|\bearnings (?:report|call|analysis)\b|K线|财报|股价|(?:股票|股市|大盘|基金|芯片|行业)[^，。]{0,6}(?:走势|行情|怎么样)|走势(?!图)|分析一?下?\s{0,2}[A-Z]{2,5}(?![a-z])/
const CODE =
  /\b(?:write|create|build|make|fix|debug|refactor|review|run|explain|clone|set up)\s.{0,30}?\b(?:scripts?|code\b(?! (?:of|review))|regex|repo(?:sitory)?|codebase|parser|(?:unit|failing|the) tests|test suite|(?:react|python|node|web) (?:app|program))\b|\bgit (?:rebase|commit|push|pull|merge|clone|diff|log|checkout|branch|stash|reset)\b|\b(?:npm|pnpm|pip|docker) (?:run|install|build|compose|and)\b|\b(?:debug|refactor)\b|\bstack trace\b|\b\w{0,40}(?:Error|Exception):|\bcommand line\b|[写改跑][^，。]{0,12}(?:代码|脚本|程序(?!单))|修[^，。]{0,10}bug|(?:部署|运行|执行|编译|调试|安装)[^，。]{0,6}(?:代码|脚本|程序|项目|仓库|依赖)|仓库|重构|命令行/i
const FILES =
  /\b(?:analy[sz]e|rename|organi[sz]e|convert|clean up|search through)\s.{0,30}?\b(?:data(?:set)?|files|folders?|director(?:y|ies)|logs|photos|csv|downloads)\b|数据分析|分析.{0,10}数据|(?:批量|重命名|整理).{0,8}(?:文件夹?|照片)|(?:文件夹?|照片).{0,4}(?:整理|重命名)/i
const WORK = [NEWS, RESEARCH, SHARES, CODE, FILES]

const TELLS_TO_DO =
  /\b(?:create|make|build|write|generate|set ?up|fix|update|convert|organi[sz]e|clean|move|rename|delete|download|scan|search through)\b|^[ \t]{0,8}(?:请|帮我|给我)/im
const LONG_MESSAGE = 600

/** A remark, such as "I have fixed the script" or 我买了股票, asks for no work. */
const REMARK =
  /^\P{L}*(?:(?:i|we|he|she|they|my|our|the|this|that|it|there)\b(?!.*\b(?:want|need|like|looking for|please)\b)|(?:我们?|他们?|她|这|那)(?!.*[想要帮请查]))[^?？]*$/iu

const NAME = new RegExp(`(?<![a-z0-9])(?:${NAMES})(?![a-z0-9])`, 'gi')

export function looksAgentish(text: string): boolean {
  // "Claude Code" is a name and speaks of no code. What somebody else has written doesn't make the request longer.
  const own = coverOthersWords(text)
    .replace(NAME, ' ')
    .replace(/\ufffc+/g, ' ')
  if (OWN_MATTERS.test(own)) return false
  if (own.length > LONG_MESSAGE && TELLS_TO_DO.test(own)) return true
  return WORK.some((words) => words.test(own)) && !REMARK.test(own)
}
