// Recognises whether the user mentions a kind of thing, such as to-dos or reminders. These rough patterns are enough for
// things that only the user sees: a mistake is easy to notice there, and to undo with a click.

import type { Turn } from '../turn.ts'
import { agreedRequests } from './own-words.ts'

const SPEAKS_OF = {
  todos: /\bto-?dos?\b|\b(?:task|list|pad|sticky)\b|待[办辦]|便[签簽]|清[单單]|[记記]一?下/i,
  reminders: /\bremind|\b(?:don['’]?t|not) (?:let me )?forget\b|提醒|[别別]忘/i,
  events: /\b(?:calendar|event|appointment|block)\b|日[历曆]|日程|行程/i,
  knowledge: /\b(?:save|keep|file|knowledge|wiki)\b|存|收藏|知[识識][库庫]/i,
  meetings:
    /\b(?:meeting|minutes|notes?|title|rename|call (?:it|this|that)|add|write|put|keep|save|log)\b|[会會][议議]|[纪紀]要|[标標][题題]|改名|[记記写寫加存]/i,
  recording: /\b(?:record|start|stop|end|finish|begin)\b|[录錄](?![音像])|[开開]始|停|[结結]束/i,
  running: /\b(?:run|start|trigger|now|again|once|try)\b|跑|[运運]行|[执執]行|[马馬]上|[现現]在|[试試]/i,
  finishing:
    /\b(?:done|did|\w+ed|paid|sent|bought|got|met|wrote|went|complete|tick|check|cross|mark)\b|完|了|搞定|勾/i,
  moving:
    /\b(?:move|change|push|postpone|delay|shift|earlier|later|pause|resume|snooze|make it|instead|turn|switch)\b|改|推[迟遲]|提前|[暂暫]停|[换換]/i,
  changing:
    /\b(?:update|change|edit|replace|set|correct|fix|fill|rename|move|mark)\b|改|更新|替[换換]|填|更正/i,
  repeating:
    /\b(?:every|each|daily|weekly|monthly|yearly|always|\w+days|mornings|evenings|weekday)\b|每|天天|定期/i,
}

export function speaksOf(matter: keyof typeof SPEAKS_OF, turn: Turn): boolean {
  return SPEAKS_OF[matter].test(agreedRequests(turn).join(' '))
}
