// Tells which coding agents a message asks to work. An agent that is only talked about gets no work: "Claude's answer is
// wrong", "remind me to ask Codex", "how do I use Gemini?".

import type { AgentId } from '../../../shared/agent-profiles.ts'
import { coverOthersWords, findNames, fixNameTypos, type NameHit } from './agent-names.ts'
import { REVIEW_NEXT } from './ask-words.ts'

/** This much of a message before and after a name decides whether the agent is asked. */
const NEAR_CHARS = 80

/** Names that are asked together, or not at all: "claude, codex and gemini". */
interface NameGroup {
  hits: NameHit[]
  /** The words of the same sentence before the names. */
  sentence: string
  /** The words of the same clause before the names. */
  clause: string
  after: string
}

const JOINER = /^\s*(?:[,，、/&+]\s*(?:and\b|or\b|和)?|和|与|跟|及|以及|或者?|and\b|or\b)\s*(?:the\s+)?$/i

function groupNames(own: string, hits: readonly NameHit[]): NameGroup[] {
  const groups: NameHit[][] = []
  for (const hit of hits) {
    const last = groups.at(-1)?.at(-1)
    const between = last ? own.slice(last.end, Math.min(hit.index, last.end + 20)) : ''
    const isNext = JOINER.test(between) || (last?.at && hit.at && between.trim() === '')
    if (last && hit.index - last.end < 20 && isNext) groups.at(-1)!.push(hit)
    else groups.push([hit])
  }
  return groups.map((group) => {
    const { index } = group[0]!
    const { end } = group.at(-1)!
    const before = own.slice(Math.max(0, index - NEAR_CHARS), index)
    const sentence = before.slice(before.search(/[^。！？!?\n]*$/)).replace(/^.*\.\s/, '')
    const clause = sentence.slice(sentence.search(/[^，,；;：:]*$/)).replace(/\bboth\s+$/i, '')
    return { hits: group, sentence, clause, after: own.slice(end, end + NEAR_CHARS) }
  })
}

/** These words begin a new request within a sentence. */
const OPENERS =
  /^[\s\S]*(?:然后|接着|最后|并且|同时|顺便|另外|完了?|之后|以后|好了|先|(?<![别不要])再|\b(?:then|also|plus|afterwards|finally)\b)\s*/i

const GREETINGS =
  /^\W*(?:(?:(?:hey|hi|hello|ok(?:ay)?|so|now|well|thanks|great|yes|no)\b|好的?|嗨|你好|嘿)\W*)+$/i

/**
 * A request directly before a name. Chinese words that end with one of these characters mean something else, such as 邀请,
 * 引用 and 访问.
 */
const ASK_ZH =
  /(?:(?<![转忍谦这那它])让|叫|(?<![申邀聘])请|麻烦|派给?|交给|丢给|(?<![适引常费应作信实通专滥停禁沿公占租借试采])用|(?<![切兑更替转交])换|(?<![请想学访提疑顾反])问问?|(?<![查寻])找)\s*$/
const ASK_EN = /\b(?:ask|have|let|tell|get|use|try|please)\s+$/i
const HAND_TO =
  /\b(?:run|put)\s(?:it|this|that|these|them)\s(?:by|past|through)\s+$|\b(?:see|check)\s(?:if|whether)\s+$|\b(?:hand|give|pass|leave|assign|delegate)\s(?:it|this|that|these|them|the \w{1,20})(?: over| off)?\s+to\s+$/i
const WANT = /\b(?:want|need|like)\s+$/i
const MODAL = /^\W*(?:(?:hey|hi|ok(?:ay)?|so|and|please)\W+)*(?:can|could|would|will)\s+$/i

/** Reminders, notes and messages to others: what they say is not to be done now. */
const RECORDED =
  /\b(?:remind\w*|reminder|to-?dos?|note (?:that|down|to)|write down|remember(?:ed)? to|forg[eo]t to|e-?mail|text (?!of)\w+ to)\b|提醒|待办|待辦|备忘|備忘|记一下|记下|记住|别忘|告诉(?!我)|通知/i

/** Words before a request that deny it, tell of the past, or ask how or whether to do it. */
const NOT_NOW_ZH =
  /(?:别|(?<![能要])不|没有?|无需|不要|不用|不必|禁止|避免|而不是|好还是)(?:再|去|想|能|该)?$|(?:刚刚?|刚才|已经|昨[天晚]|前天|之前|上次|前面|上周|以前|曾经)(?![的那])[^的]{0,4}$|(?:怎么|怎样|如何|为什么|为啥|为何|要不要|该不该|应不应该|是否|是不是|什么时候|有没有|谁)[^的]{0,8}$|(?:如果|假如|要是|万一|假设|每次|每当)[我你他她们]{0,3}$|(?<!我)说(?:要|过|可以)?$|[写提记讲说][着到道了]$/
/** Somebody else asks, or the user tells of it: 客户让 claude 写代码. With 帮 or 给 before it, 我 isn't the one who does it. */
const PERSON_ZH =
  /(?:(?<![帮给替为跟])我|[他她它咱]|们|大家|公司|同事|老板|领导|经理|团队|客户|用户|对方|朋友|有人|别人|人家|总|(?<!大)小\p{Script=Han}|老\p{Script=Han})[想要会也都还就在]*$/u
/** What may stand before 用 in a request. After anything else, it tells who uses the agent. */
const MAY_USE_ZH =
  /(?:^|\s|[帮给替]我|你|请|想|要|就|直接|可以|能|来|去|试试|那|现在|改|麻烦|还是|这[次个]|[题码件目告案块])$/

const NOT_NOW_EN =
  /\b(?:not|never|without|no need to|stop|avoid|rather than|instead of|n['’]t|dont)(?:\s+(?:to|ever|yet|you))?\s*$|n['’]t(?:\s+\w+)?\s*$|(?<!\b(?:can|could|shall|may)\s)\b(?:i|we|they|he|she|people|everyone|everybody|users|colleagues|who|team)(?:['’](?:ll|d|ve))?(?:\s+(?:often|usually|always|also|still|already|mostly|just|currently|only|sometimes|mainly|would|will|did|can|could|might|should|may|do|now|really))*\s*$|\b(?:can|could|may|should|shall)\s+i\s*$/i
const ASKS_TO_KNOW_EN =
  /^\W*(?:(?:so|and|but|ok(?:ay)?|hey|hi|ombrel)\W+)*(?:how|why|when|where|which|what|who|whether|if|is|are|was|were|am|should|do|does|did|has|had|have\s+(?:you|i|we|they))\b|\b(?:how to|whether to|(?:know|tell me|explain|show me|understand|wonder\w*)\s+(?:how|why|if|when|whether)|learn\w* (?:how )?to|ways? to|(?:able|possible|allowed|supposed|trying|tried|used|cost) to|(?:told|asked|advised|wants) (?:me|us|him|her|them) to|(?:tell|ask|teach|help|convince) (?!you\b|claude|codex|cursor|gemini|agy|antigravity)\w+ to|says? (?:to|we should)|said to)\b/i

/** What follows the names when the sentence is about something that the agents have said or done. */
const ITS_WORK =
  /^\s*(?:的|说[的得过了]|讲的|写[的得了过]|做[的得了过]|改[的得了过]|给的|查[的得了过]|回答[的得]|刚才|刚刚|上面|之前|昨天)|^['’]s\b|^\s+(?:just|already|recently)\s+(?:said|wrote|did|made|\w+ed)\b|^\s+(?:said|wrote|did|says|thinks|thought|got)\b/i
/** What follows them when the sentence is about the agents themselves, or about products with their names. */
const IS_TOPIC =
  /^\s*(?:对吗|对不|靠谱|正确吗|准确吗|还是|比|哪|谁|是什么|是不是|有什么|有没有|怎么[样用装安收]|好用|多少|会员|账号|帐号|官网|订阅|套餐|额度|插件|接口|模型|客户端|价格|教程|好(?:吗|还是|不好)|吗)|^\s+(?:is|was|are|were|has|had|vs\.?|versus|or|instead|installed|working|know|opus|sonnet|haiku|flash|pro|max|plus|api|sdk|app|desktop|pricing|prices?|subscriptions?|accounts?|quota|costs?)(?![\w-])|^\s+v?\d/i
const EMPTY_QUESTION = /^\s*[吗么呢]?\s*[?？]/
/** After a request with 我, the work is done if 了 or 过 follows soon: 我让 claude 查了 INTC. */
const IS_DONE_ZH = /^[^，。,；;\n]{0,12}?(?:了(?!解)|过(?!一遍|滤|程))/

const POLITE_ZH =
  '你们?|来|去|帮我?忙?|请|麻烦|负责|给我|一起|同时|分别|各自|都|也|再|先|继续|重新|直接|马上|赶紧|现在|可以|能不?能?帮我?'
const VERBS_ZH =
  '看|查|做|写|修|改|分析|研究|调研|总结|概括|归纳|汇总|评估|评价|比较|对比|审|检查|复核|核对|把关|点评|翻译|整理|生成|实现|重构|创建|新建|删|加|补|列|跑|测|找|搜|读|解释|说说|说一下|讲|想|起草|画|设计|优化|升级|部署|安装|运行|执行|处理|解决|搞|弄|算|抓|收集|提取|更新|试|过一遍|挑|润色|完成|开发|拆|合并|迁移|排查|定位|验证|确认|打开|下载|转|导出|出|提|(?:review|check|fix|debug)(?!\\s*[a-z])'
const TASK_ZH = new RegExp(
  `^[\\s,，:：]*(?:(?:${POLITE_ZH})\\s*)*(?:[把将对从按用在给]|根据|基于|参考|负责(?![的了什哪])|(?:${VERBS_ZH})(?![了过得着的不起]|[完好出成]了))`,
  'i',
)
const ADDRESSED_ZH = /^[\s,，:：]*(?:你|帮我|请|麻烦|负责|给我)/
/** 觉得 asks for an opinion in a question, and reports one otherwise. */
const OPINION_ZH = /^\s*(?:你)?(?:觉得|认为|怎么看)[^。！!\n]*(?:[吗呢?？]|怎么样|如何|怎么看)\s*[?？]?\s*$/
/** 写代码厉害吗 asks about an ability, 看看这个怎么样 asks for work. */
const ABILITY_ZH = /(?:厉害|强|好用|不好|不行|靠谱|怎么样|如何|贵|便宜|快|慢|准|稳)[吗么呢不]?\s*[?？]?\s*$/
const POINTED_AT_ZH = /一下|看看|这|那|我|帮/

const POLITE_EN =
  'please|pls|kindly|(?:can|could|would|will) you|you|to|should|must|both|each|all|together|also|just|then|now|first|go|go and|quickly|carefully|start'
const VERBS_EN =
  'add|address|adjust|analy[sz]e|answer|apply|assess|audit|automate|benchmark|brainstorm|build|bump|calculate|change|check|clean|clone|collect|combine|comment|commit|compare|compile|complete|compute|configure|continue|convert|copy|correct|count|cover|create|critique|cross-check|debug|delete|deploy|describe|design|determine|diagnose|dig|do|document|double-check|download|draft|edit|estimate|evaluate|examine|execute|explain|explore|export|extend|extract|fetch|figure|fill|find|finish|fix|format|gather|generate|give|go|handle|help|identify|implement|improve|inspect|install|investigate|judge|keep|list|look|make|measure|merge|migrate|move|open|optimi[sz]e|organi[sz]e|outline|plan|port|prepare|profile|proofread|propose|prototype|prove|pull|push|put|read|rebase|recheck|refactor|remove|rename|reorgani[sz]e|replace|reply|report|reproduce|research|resolve|restructure|rethink|retry|revert|review|revise|rewrite|rework|run|scan|search|set|show|simplify|solve|sort|split|study|suggest|summari[sz]e|summary|survey|take|tell|test|tidy|trace|track|translate|triage|try|tune|turn|update|upgrade|use|validate|verify|work|write'
/** A verb may also be a noun: "codex update broke my setup". */
const TASK_EN = new RegExp(
  `^[\\s,:，：-]*(?:(?:${POLITE_EN})\\b[\\s,]*)*\\b(?:${VERBS_EN})\\b(?!\\s+(?:is|was|are|were|has|had|broke|costs?|does|did|came|failed|fails|of)\\b|-)`,
  'i',
)
/** "Let Claude write it, then Codex tests it." */
const DOES =
  /^\s+(?:for|about|does|handles|writes|reviews|checks|tests|fixes|adds|sums|takes|looks|summari[sz]es|compares)\b/i
const SPOKEN_TO =
  /^\s*(?:please|pls)\W*$|^\s*[,，:：]\s*(?:what|why|how|where|which|who|is|are|do|does|can|could|any|thoughts)\b/i
/** "Can Claude read PDFs?" asks about an ability, "Can Claude read this PDF?" asks for work. */
const THIS_ONE = /\b(?:this|that|these|those|the|my|our|it|why|me|us)\b/i
const ABILITY_EN =
  /^\s+(?:be|have|get|support|access|understand|speak|replace|cost|remember|see|beat|know|become|ever|still|really|work|also be)\b/i

const isTask = (after: string) =>
  TASK_EN.test(after) ||
  SPOKEN_TO.test(after) ||
  OPINION_ZH.test(after) ||
  (TASK_ZH.test(after) &&
    !(IS_DONE_ZH.test(after) && !ADDRESSED_ZH.test(after)) &&
    !(ABILITY_ZH.test(after) && !POINTED_AT_ZH.test(after)))

function isAsked({ hits, sentence, clause, after }: NameGroup, followsAsk: boolean): boolean {
  if ([ITS_WORK, IS_TOPIC, EMPTY_QUESTION].some((words) => words.test(after))) return false
  if (RECORDED.test(sentence)) return false
  const request = clause.replace(OPENERS, '')
  if (request.trim() === '' || GREETINGS.test(request)) {
    return isTask(after) || (followsAsk && DOES.test(after))
  }
  if (/(?:就|还是)\s*$/.test(request) && /^\s*[来上]?吧/.test(after)) return true
  const isCursor = hits.every(({ id }) => id === 'cursor')
  // "Let cursor = 0" is about programming.
  if (isCursor && !isTask(after)) return false
  if (ASK_ZH.test(request)) return isAskedInChinese(request, after)
  if (MODAL.test(request)) return THIS_ONE.test(after) && !ABILITY_EN.test(after)
  if (ASKS_TO_KNOW_EN.test(request)) return false
  if (WANT.test(request)) return /^\s+to\b/i.test(after) && !/n['’]t\s+\w+\s+$|\bnot\s+\w+\s+$/i.test(request)
  if (ASK_EN.test(request)) return !NOT_NOW_EN.test(request.replace(ASK_EN, ''))
  // "Analyse the numbers and codex to sum them up".
  return (
    HAND_TO.test(request) ||
    (/\band\s+$/i.test(request) && (isTask(after) || (followsAsk && DOES.test(after))))
  )
}

function isAskedInChinese(request: string, after: string): boolean {
  const before = request.replace(ASK_ZH, '').trimEnd()
  const word = request.slice(before.length).trim()
  if (NOT_NOW_ZH.test(before)) return false
  // Things have names too: 这个变量叫 codex.
  if (word === '叫' && !isTask(after) && !/^\s*[来去]/.test(after)) return false
  const tellsOfPerson = PERSON_ZH.test(before)
  if (word === '用') return !tellsOfPerson && MAY_USE_ZH.test(before)
  // 我让 claude 查 is a request, unless the work is done.
  return !tellsOfPerson || (/我[想要]*$/.test(before) && /^[让叫请]/.test(word) && !IS_DONE_ZH.test(after))
}

const unique = <Item>(items: readonly Item[]) => [...new Set(items)]

const isCc = (own: string, { at, index, end }: NameHit) => !at && /^cc$/i.test(own.slice(index, end))

/** A name whose agent shall do something. */
export interface Ask extends NameHit {
  /** Whether the agent isn't asked together with others. */
  isAlone: boolean
}

/** The names whose agents are asked to work, in their order. An agent with an "@" is asked, unless its work is judged. */
export function asksIn(text: string): Ask[] {
  const own = coverOthersWords(text)
  // Nobody means an agent by "cc" alone.
  const groups = groupNames(
    own,
    findNames(own).filter((hit) => !isCc(own, hit)),
  )
  let followsAsk = false
  return groups.flatMap((group) => {
    const isAlone = new Set(group.hits.map(({ id }) => id)).size === 1
    const counts = isAsked(group, followsAsk)
    followsAsk ||= counts
    const isJudged = ITS_WORK.test(group.after)
    return group.hits.filter(({ at }) => counts || (at && !isJudged)).map((hit) => ({ ...hit, isAlone }))
  })
}

const LEAD_IN =
  /(?:[,，;；。]\s*)?(?:(?:然后|接着|最后|完了|做完|之后|并且?|同时|再|先|(?<!\w)(?:and then|after that|and|then))[\s,，]*)?(?:(?:让|叫|请|麻烦|(?<!\w)(?:have|let|ask|tell|get))\s*)?$/i

/** Where the words begin with which the message turns to the agent at `index`: ", then let " in "Do it, then let Codex test". */
export function leadIn(text: string, index: number): number {
  const before = text.slice(Math.max(0, index - 40), index)
  return index - before.length + before.trimEnd().length - trimmedLead(before.trimEnd())
}

const trimmedLead = (before: string) => LEAD_IN.exec(before)![0].length

/**
 * The names in a text, in their order. "cursor" and "cc" are everyday words: without "@", they count only if the agent is
 * asked to do something.
 */
function nameHits(text: string): NameHit[] {
  const own = coverOthersWords(text)
  const asked = new Set(asksIn(text).map(({ index }) => index))
  const isWord = ({ index, end }: NameHit) => /^(?:cc|cursor)$/i.test(own.slice(index, end))
  return findNames(own).filter(
    (hit) =>
      hit.at || !isWord(hit) || asked.has(hit.index) || REVIEW_NEXT.test(own.slice(hit.end, hit.end + 14)),
  )
}

/** The agents that a message names, in their order. */
export function namedAgents(text: string): AgentId[] {
  return unique(nameHits(fixNameTypos(text)).map(({ id }) => id))
}

/** The agents that a message asks to work or names with an "@", in their order. No other agent may get work. */
export function askedAgents(text: string): AgentId[] {
  const typed = fixNameTypos(text)
  const asked = new Set(asksIn(typed).map(({ index }) => index))
  const hits = findNames(coverOthersWords(typed))
  return unique(hits.filter((hit) => hit.at || asked.has(hit.index)).map(({ id }) => id))
}

/** Whether a model has to work out who does what. One agent with an "@" and nobody else is clear without it. */
export function plannerNeeded(text: string, tagged: readonly AgentId[]): boolean {
  if (tagged.length > 1) return true
  return namedAgents(text).some((id) => !tagged.includes(id))
}

const POINTS_BACK =
  /刚才|刚刚|上面|上一|之前|前面|说的|说得|的回答|的结果|的分析|的说法|的方案|\b(?:previous|last|earlier|above|said|answer|result)\b/i

/** Whether a text refers to something that was said or done before. */
export function pointsBack(text: string): boolean {
  return POINTS_BACK.test(text)
}
