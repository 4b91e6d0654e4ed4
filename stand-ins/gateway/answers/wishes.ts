// Judges by simple rules whether a user asks for an action, and whether a reply is a "yes", in five languages. A real model
// understands more.

import { list, parsedJson, record, text } from '../../../src/shared/untrusted.ts'

const QUESTION = /[?？吗嗎呢][^\p{L}\p{N}]*$/u
const POLITE =
  /^\W*(?:can|could|will|would) you\b|\bplease\b|^\W*(?:kannst|könntest) du\b|\bbitte\b|^\W*¿?(?:puedes|podrías)\b|\bpor favor\b|^\W*(?:peux|pourrais)[- ]tu\b|\bs'il te pla[iî]t\b|^\W*(?:你|请|麻烦)*(?:能|可以)/i
/** The user doesn't want it now, wants to see it first, or will do it themselves. */
const NOT_NOW =
  /\b(?:don['’]?t|do not|not yet|never|let me|show (?:it|me)|i (?:need|have|want) to|i['’]?ll)\b|\b(?:nicht|noch nicht|zeig|lass mich|ich muss)\b|^\W*no\b|\b(?:todavía no|muéstra|enséña|tengo que)|\b(?:ne .{1,20} pas|pas encore|montre|je dois)\b|别|不要|先给我|我[要得]/i
const COURTESY =
  /^\W*(?:thanks?|thank you|great|super|hi|hello|danke|hallo|gracias|hola|merci|salut|谢谢|你好)\W*$/i

/** Words for an action that the call itself doesn't contain, by what Ombrel calls the action. */
const ACTIONS: [action: RegExp, asked: RegExp][] = [
  [/recording/i, /\brecord|aufnehm|aufnahme|nimm .*\bauf\b|graba|enregistr|[录錄]/i],
  [
    /forget|delete|remove|cancel|stop/i,
    /forget|delete|remove|cancel|drop|stop|vergiss|l[öo]sch|olvida|borra|oublie|supprime|忘|删|取消/i,
  ],
  [
    /mail|send|message|reply|event/i,
    /\b(?:e?-?mail|send|write|tell|answer|reply|invite|post|let \w+ know|schick|schreib|sag|antwort|lad|env[íi]a|escrib|dile|responde|invita|envoie|[ée]cris|dis|r[ée]ponds)|[发發写寫告回约約]/i,
  ],
  [/remind|schedul/i, /remind|every|each|erinner|jeden|recu[ée]rda|cada|rappelle|chaque|提醒|每/i],
  [
    /remember/i,
    /remember|\bnote\b|from now on|always|prefer|call me|merk|immer|ab jetzt|lieber|recuerda|siempre|prefiero|souviens|toujours|désormais|préfère|记|以后|喜欢|叫我/i,
  ],
  [/tick off|done/i, /done|bought|finished|erledigt|gekauft|hecho|comprado|fait|achet[ée]|完成|买了/i],
  [/google/i, /google|gmail|谷歌/i],
]

/** These words only point to what stands elsewhere, or ask for something now. */
const POINTS_ELSEWHERE =
  /\bremember (?:that|this|it|what|the)\W*$|\bremember (?:what|how|when|who|where|the (?:decisions?|address|summary|result)s?)\b|^\W*(?:remind|prepare|tell|show|find|look|mail|send|write|draft|answer|add|put|sum|start|stop|cancel|delete)\b|记住(?:这个|这些|这一点)?[。！]*$|^\W*(?:提醒|告诉|帮我|发|写|取消)/i

const PLEA =
  /^\W*(?:(?:please|can you|could you) )?(?:remember (?:that )?|note (?:down )?that )|^merk dir,? (?:dass )?|^(?:请|你能)?记(?:住|一?下)[:：，, ]*|,? (?:please )?remember (?:that|this|it)[.!]?$/giu

/** The part of the words that is worth remembering by itself. */
export function judgeNote(given: string): { note: string } {
  const words = text(record(parsedJson(given)).words)
  const isQuestion = QUESTION.test(words) && !POLITE.test(words)
  return {
    note: isQuestion || POINTS_ELSEWHERE.test(words) ? '' : words.replace(PLEA, '').replace(/\?$/, ''),
  }
}

/** `given` is the question of the application, with what the user has typed. */
export function judgeWish(given: string): { asks: boolean } {
  const { newest: said, action, about } = record(parsedJson(given))
  const newest = text(said)
  if (isYes(newest)) return { asks: true }
  const isRequest = !QUESTION.test(newest) || POLITE.test(newest)
  if (!isRequest || [NOT_NOW, COURTESY].some((words) => words.test(newest))) return { asks: false }
  const [, asked] = ACTIONS.find(([done]) => done.test(text(action))) ?? []
  const speaksOfAction = asked?.test(newest) ?? false
  // A memory says what the user says, so it always has their words.
  const isMemory = /remember/i.test(text(action))
  return { asks: speaksOfAction || (!isMemory && list(about).length > 0) }
}

const YES =
  /^(?:yes|yeah|yep|ok(?:ay)?|sure|please|thanks?|thank you|go ahead|do it|send it|ja|gern|bitte|danke|mach das|los|s[íi]|claro|por favor|gracias|adelante|hazlo|oui|d'accord|merci|vas-y|s'il te pla[iî]t|好的?|可以|行|嗯|是的|谢谢|发吧|做吧)$/i

export function judgeYes(given: string): { yes: boolean } {
  return { yes: isYes(text(record(parsedJson(given)).reply)) }
}

function isYes(reply: string): boolean {
  const parts = reply
    .split(/[,.!，。！]+/)
    .map((part) => part.trim())
    .filter(Boolean)
  const isSaid = (part: string) => YES.test(part) || part.split(/\s+/).every((word) => YES.test(word))
  // "Thanks" alone is no yes.
  return parts.some((part) => !COURTESY.test(part)) && parts.every(isSaid)
}
