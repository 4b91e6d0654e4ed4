// The forms in which Chinese sentences ask an agent to do something. The words before and after its name decide.

/** Characters may belong to another word: 让 in 转让, 请 in 邀请, 用 in 引用, 问 in 访问. */
const REQUEST =
  /(?:(?<![转忍谦这那它])让|叫|喊|(?<![申邀聘])请|麻烦|拜托|安排|派给?|交给|丢给|(?<![适引常费应作信实通专滥停禁沿公占租借试采])用|换成|(?<![切兑更替转交])换|(?<![请想学访提疑顾反])问(?:问|一?下)?|给|(?<![查寻])找)\s*$/

const DENIED = /(?:别|(?<![能要])不|没有?|无需|不要|不用|不必|禁止|避免|而不是|好还是)(?:再|去|想|能|该)?$/
/** 昨天让 claude 查 tells of the past, 昨天的报告让 claude 改 doesn't. */
const PAST = /(?:刚刚?|刚才|已经|昨[天晚]|前天|之前|上次|前面|上周|以前|曾经)(?![的那])[^的]{0,4}$/
const ASKS_TO_KNOW =
  /问(?:了|过)?(?:能不能|可不可以|能否|可否)$|(?:怎么|怎样|如何|为什么|为啥|为何|要不要|该不该|应不应该|是否|是不是|什么时候|有没有|谁)[^的]{0,8}$/
const SUPPOSED = /(?:如果|假如|要是|万一|假设|每次|每当)[我你他她们]{0,3}$/
const REPORTED = /(?<!我)说(?:要|过|可以)?$|[写提记讲说][着到道了]$/
const NOT_NOW = [DENIED, PAST, ASKS_TO_KNOW, SUPPOSED, REPORTED]

/** Somebody else asks: 客户让 claude 写代码. With 帮 or 给 before it, 我 isn't the one who does it. */
const PERSON =
  /(?:(?<![帮给替为跟])我|[他她它咱]|们|大家|公司|同事|老板|领导|经理|团队|客户|用户|对方|朋友|有人|别人|人家|总|(?<!大)小\p{Script=Han}|老\p{Script=Han})[想要会也都还就在]*$/u
/** What may stand before 用 in a request. After anything else, it tells who uses the agent. */
const MAY_USE =
  /(?:^|\s|[帮给替]我|你|请|想|要|就|直接|可以|能|来|去|试试|那|现在|改|麻烦|还是|这[次个]|[题码件目告案块])$/
/** After 我让 claude, the work is done if 了 or 过 follows soon. */
const IS_DONE = /^[^，。,；;\n]{0,12}?(?:了(?!解)|过(?!一遍|滤|程))/
/** 这个变量叫 codex only tells a name, and 把模型换成 claude is about a setting. */
const NEEDS_TASK = /^(?:叫|喊|安排|换成)$/

/** Whether the words before a name ask its agent; null if they are no Chinese request. */
export function asksInChinese(request: string, after: string): boolean | null {
  if (/(?:就|还是)\s*$/.test(request) && /^\s*[来上]?吧/.test(after)) return true
  if (!REQUEST.test(request)) return null
  const before = request.replace(REQUEST, '').trimEnd()
  const word = request.slice(before.length).trim()
  if (NOT_NOW.some((words) => words.test(before))) return false
  if (NEEDS_TASK.test(word) && !isChineseTask(after) && !/^\s*[来去过]/.test(after)) return false
  // 给 claude 看看 asks Claude, and 给 claude 写封信 doesn't.
  if (word === '给') return /^\s*(?:看|处理)/.test(after)
  const tellsOfPerson = PERSON.test(before)
  if (word === '用') {
    if (/我[想要]$/.test(before)) return isChineseTask(after) && POINTED_AT.test(after)
    return !tellsOfPerson && MAY_USE.test(before)
  }
  const isOwnWish = /我[想要]*$/.test(before) && /^[让叫请]/.test(word)
  return !tellsOfPerson || (isOwnWish && !IS_DONE.test(after))
}

const POLITE =
  '你们?|来|去|帮我?忙?|请|麻烦|负责|给我|一起|同时|分别|各自|都|也|再|先|继续|重新|直接|马上|赶紧|现在|可以|能不?能?帮我?'
const VERBS =
  '看|查|做|写|修|改|分析|研究|调研|总结|概括|归纳|汇总|评估|评价|比较|对比|审|检查|复核|核对|把关|点评|翻译|整理|生成|实现|重构|创建|新建|删|加|补|列|跑|测|找|搜|读|解释|说说|说一下|讲|想|起草|画|设计|填|优化|升级|部署|安装|运行|执行|处理|解决|搞|弄|算|抓|收集|提取|更新|试|过一遍|挑|润色|完成|开发|拆|合并|迁移|排查|定位|验证|确认|打开|下载|转|导出|出|提|(?:review|check|fix|debug)(?!\\s*[a-z])'
/** 写了, 做的 and 看不懂 don't ask for anything. */
const TASK = new RegExp(
  `^[\\s,，:：]*(?:(?:${POLITE})\\s*)*(?:[把将对从按用在给]|根据|基于|参考|负责(?![的了什哪])|(?:${VERBS})(?![了过得着的不起]|[完好出成]了|完(?:之?后|以后|就|告诉|提醒)))`,
  'i',
)
const ADDRESSED = /^[\s,，:：]*(?:你|帮我|请|麻烦|负责|给我)/
/** 觉得 asks for an opinion in a question, and reports one otherwise. */
const OPINION = /^\s*(?:你)?(?:觉得|认为|怎么看)[^。！!\n]*(?:[吗呢?？]|怎么样|如何|怎么看)\s*[?？]?\s*$/
/** 写代码厉害吗 asks about an ability, 看看这个怎么样 asks for work. */
const ABILITY = /(?:厉害|强|好用|不好|不行|靠谱|怎么样|如何|贵|便宜|快|慢|准|稳)[吗么呢不]?\s*[?？]?\s*$/
const POINTED_AT = /一下|看看|这|那|我|帮/
const YOUR_TURN = /^[\s,，]*你?来(?:吧|试试|一下)?[。！!]?$/

/** Whether the words after a name tell its agent what to do. */
export function isChineseTask(after: string): boolean {
  if (OPINION.test(after) || YOUR_TURN.test(after)) return true
  const isDone = IS_DONE.test(after) && !ADDRESSED.test(after)
  const isAbility = ABILITY.test(after) && !POINTED_AT.test(after)
  return TASK.test(after) && !isDone && !isAbility
}
