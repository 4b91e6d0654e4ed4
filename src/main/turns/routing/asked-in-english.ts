// The forms in which English sentences ask an agent to do something. The words before and after its name decide.

const REQUEST = /\b(?:ask|have|let|tell|get|use|try|please)\s+(?:my\s+)?$/i
const HANDS_OVER =
  /^\W*(?:(?:please|ok(?:ay)?|no|so|and|now)\W+)*(?:try|redo|repeat|do|run|answer) (?:it|this|that|again)(?: again)? with\s+$|\bmind (?:asking|having|letting|getting)\s+$|\b(?:run|put)\s(?:it|this|that|these|them)\s(?:by|past|through)\s+$|\b(?:see|check)\s(?:if|whether)\s+$|\b(?:hand|give|pass|leave|assign|delegate)\s(?:it|this|that|these|them|the (?:task|job|work|question|problem|bug|ticket|rest))(?: over| off)?\s+to\s+$/i
/** "I want Codex to fix it". */
const WANTS = /\b(?:want|need|like)\s+$/i
const MODAL = /^\W*(?:(?:hey|hi|ok(?:ay)?|so|and|please)\W+)*(?:can|could|would|will)\s+$/i
const USING = /\busing\s+$/i
const ABOUT_USING = /\b(?:about|for|on|of|by|how|when)\s+using\s+$/i

const DENIED =
  /\b(?:not|never|without|no need to|stop|avoid|rather than|instead of|dont)(?:\s+(?:to|ever|yet|you))?\s*$|n['’]t(?:\s+\w+)?(?:\s+to)?\s*$/i
/** "Anna will ask Claude", "Tom offered to have Codex look at it". */
const OTHERS_PLAN =
  /\b(?:will|would|may|might|(?:has|going|offered|promised|plans?|planned|intends?|forgot|agreed) to)\s*$/i
/** "I use Claude" and "they let Codex do it" tell what people do. "Can we ask Claude?" is a request. */
const PERSON =
  /(?<!\b(?:can|could|shall|may)\s)\b(?:i|we|they|he|she|people|everyone|everybody|users|colleagues|who|team)(?:['’](?:ll|d|ve))?(?:\s+(?:often|usually|always|also|still|already|mostly|just|currently|only|sometimes|mainly|would|will|did|can|could|might|should|may|do|now|really))*\s*$|\b(?:can|could|may|should|shall)\s+i\s*$|\blet (?:me|us)\s*$/i
/** "Anna let Codex loose". */
const NAMED_PERSON =
  /^(?!(?:Please|Just|And|So|Then|Now|Ok|Okay|Maybe|Perhaps|Also|But|Or|Yes|No|Hey|Hi|Ombrel|Actually|Instead|Do|Go|To|You)\b)[A-Z][a-z]+\s*$/
const ASKS_TO_KNOW =
  /^\W*(?:(?:so|and|but|ok(?:ay)?|hey|hi|ombrel)\W+)*(?:how|why|when|where|which|what|who|whether|if|is|are|was|were|am|should|do|does|did|has|had|have\s+(?:you|i|we|they))\b|\b(?:how to|whether to|(?:know|tell me|explain|show me|understand|wonder\w*)\s+(?:how|why|if|when|whether)|learn\w* (?:how )?to|(?:idea|safe|wise) to|ways? to|(?:able|possible|allowed|supposed|trying|tried|used|cost) to|(?:told|asked|advised|wants) (?:me|us|him|her|them) to|(?:tell|ask|teach|help|convince) (?!you\b|claude|codex|cursor|gemini|agy|antigravity)\w+ to|says? (?:to|we should)|said to)\b/i

/** "Can Claude read PDFs?" asks about an ability, "Can Claude read this PDF?" asks for work. */
const THIS_ONE = /\b(?:this|that|these|those|the|my|our|it|why|me|us)\b/i
const ABILITY =
  /^\s+(?:be|have|get|support|access|understand|speak|replace|cost|remember|see|beat|know|become|ever|still|really|work|also be)\b/i

/** Whether the words before a name ask its agent. `followsAsk` means that the message has already asked another one. */
export function asksInEnglish(request: string, after: string, followsAsk: boolean): boolean {
  if (MODAL.test(request)) return THIS_ONE.test(after) && !ABILITY.test(after)
  if (ASKS_TO_KNOW.test(request)) return false
  if (WANTS.test(request)) return /^\s+to\b/i.test(after) && !/(?:n['’]t|\bnot)\s+\w+\s+$/i.test(request)
  if (USING.test(request)) return isEnglishTask(request) && !ABOUT_USING.test(request)
  if (REQUEST.test(request)) {
    const before = request.replace(REQUEST, '')
    return ![DENIED, OTHERS_PLAN, PERSON, NAMED_PERSON].some((words) => words.test(before))
  }
  // "Ask Claude to analyse the numbers and Codex to sum them up".
  return HANDS_OVER.test(request) || (/\band\s+$/i.test(request) && isEnglishTask(after, followsAsk))
}

const POLITE =
  'please|pls|kindly|(?:can|could|would|will) you|you|to|should|must|both|each|all|together|also|just|then|now|first|go|go and|quickly|carefully|start'
const VERBS =
  'add|address|adjust|analy[sz]e|answer|apply|assess|audit|automate|benchmark|brainstorm|build|bump|calculate|change|check|clean|clone|collect|combine|comment|commit|compare|compile|complete|compute|configure|continue|convert|copy|correct|count|cover|create|critique|cross-check|debug|delete|deploy|describe|design|determine|diagnose|dig|do|document|double-check|download|draft|edit|estimate|evaluate|examine|execute|explain|explore|export|extend|extract|fetch|figure|fill|find|finish|fix|format|gather|generate|give|go|handle|help|identify|implement|improve|inspect|install|investigate|judge|keep|list|look|make|measure|merge|migrate|move|open|optimi[sz]e|organi[sz]e|outline|plan|port|prepare|profile|proofread|propose|prototype|prove|pull|push|put|read|rebase|recheck|refactor|remove|rename|reorgani[sz]e|replace|reply|report|reproduce|research|resolve|restructure|rethink|retry|revert|review|revise|rewrite|rework|run|scan|search|set|show|simplify|solve|sort|split|study|suggest|summari[sz]e|summary|survey|take|tell|test|tidy|trace|track|translate|triage|try|tune|turn|update|upgrade|use|validate|verify|work|write'
/** A verb may also be a noun: "codex update broke my setup". */
const TASK = new RegExp(
  `^[\\s,:，：→–—-]*(?:(?:${POLITE})\\b[\\s,]*)*\\b(?:${VERBS})\\b(?!\\s+(?:is|was|are|were|has|had|broke|costs?|does|did|came|failed|fails|of)\\b|-)`,
  'i',
)
/** "Let Claude write it, then Codex tests it." */
const DOES =
  /^\s+(?:for|about|does|handles|writes|reviews|checks|tests|fixes|adds|sums|takes|looks|summari[sz]es|compares)\b/i
/** "Codex, please", "Codex, your turn", "Codex, what is wrong here?" */
const SPOKEN_TO =
  /^\s*(?:please|pls)\W*$|^[\s,，]*your turn\b|^\s*[,，:：]\s*[^。！!\n]{2,60}[?？]|^\s*[,，:：]\s*(?:what|why|how|where|which|who|is|are|do|does|can|could|any|thoughts)\b/i

/** Whether the words after a name tell its agent what to do. */
export function isEnglishTask(after: string, followsAsk = false): boolean {
  return TASK.test(after) || SPOKEN_TO.test(after) || (followsAsk && DOES.test(after))
}
