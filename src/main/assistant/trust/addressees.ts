// Whom a call reaches: found in its arguments, whatever tool, server or service it is for. What can't be told counts as
// somebody.

import { isRecord, parsedJson } from '../../../shared/untrusted.ts'
import { isBase64 } from '../approvals/call-fields.ts'
import type { SkillCall } from '../tools/skills/known-skill.ts'
import { knownSkill } from '../tools/skills/known-skills.ts'
import { deedOf, parseSkillCall } from '../tools/skills/skill-calls.ts'
import type { ToolCall } from '../turn.ts'

/** Addresses in small letters, and names of people, channels and groups as the call has them. */
type Addressees = string[] | 'unknown'

export function addresseesOf(call: SkillCall): Addressees {
  if (knownSkill(call)?.staysHere?.(call) && !REACHES.test(call.tool)) return []
  if (onlyDrafts(call)) return []
  const args = call.inner
  const isDocument = keepsToItself(call) && DOCUMENTS.test(JSON.stringify(plainDeed(call)) + args.service)
  const named = peopleIn(args, !isDocument)
  // Whose address stands in a page does not get the page.
  if (named.length > 0 || isDocument) return [...new Set(named)]
  const texts = [...textsIn(args), JSON.stringify(args)]
  const hidden = texts.flatMap((words) => [...addressesIn(words), ...handlesIn(words)])
  if (hidden.length > 0) return [...new Set(hidden)]
  return keepsToItself(call) ? [] : 'unknown'
}

/** Verbs by which the user's own things are changed, unless it is a message, a comment or a right that is made. */
const KEEPS =
  /^(?:create|add|append|insert|quickadd|new|make|update|edit|set|write|upload|save|store|move|rename|copy|duplicate|draft|complete|check|tick|close|open|start|stop|pause|resume|play|turn|delete|remove|trash|archive|star|label|mark|patch|clear|import|modify|batch_?update)(?![a-z])/
const REACHES =
  /message|comment|repl(?:y|ies)|mail(?!box)|invit|shar(?:e|ing)|permission|member|post(?!pone)|publish|notif|broadcast|announc|guest|attendee|collaborator|webhook|review|gist|tweet|discussion|(?:^|_)call(?:_|$)|payment|(?:^|_)pay(?:_|$)|transfer|purchase|checkout|(?:^|_)order(?:_|$)|donat/
/** What is changed there goes to somebody, whatever the tool is called. */
const MESSENGERS =
  /\b(?:\w*mail|outlook|slack|teams|discord|imessage|messages|sms|whatsapp|telegram|wechat|signal|line)\b/i
/** A page that is made for everybody to see. */
const OPENS_TO_ALL =
  /"(?:is_?)?publi(?:c|sh)\w{0,10}":(?:true|1|"(?:true|yes))|:"(?:public|anyone|everyone|world)"/i
const DOCUMENTS = /page|doc|file|sheet|row|cell|note|block|database|record|folder/

/** What is done, and with which things: "create" and "users drafts", say. */
function plainDeed(call: SkillCall): { verb: string; things: string } {
  const { verb, things } = deedOf(call)
  return { verb: plain(verb), things: plain(things) }
}

/** Whoever a draft is for gets it once it is sent. */
function onlyDrafts(call: SkillCall): boolean {
  const { verb, things } = plainDeed(call)
  return KEEPS.test(verb) && /draft/.test(`${verb} ${things}`) && !/send/.test(verb)
}

function keepsToItself(call: SkillCall): boolean {
  const { verb, things } = plainDeed(call)
  // Whoever was invited to an event hears of its changes.
  const changesEvent =
    /calendar/i.test(`${call.skillId} ${call.inner.service ?? ''}`) &&
    !/^(?:create|add|insert|quickadd)/.test(verb)
  const isKnown =
    KEEPS.test(verb) && !REACHES.test(`${verb} ${things}`) && !OPENS_TO_ALL.test(JSON.stringify(call.inner))
  return isKnown && !changesEvent && !MESSENGERS.test(call.skillId)
}

/** "+send", "createPage" and "create-page" as "send", "create_page". */
function plain(name: unknown): string {
  return String(name ?? '')
    .trim()
    .replace(/^\++/, '')
    .replace(/([a-z])([A-Z])/g, '$1_$2')
    .toLowerCase()
}

/** Fields that say to whom something goes, or where other people are. */
const PEOPLE =
  /^(?:to|cc|bcc|recipients?|attendees?|guests?|invitees?|participants?|members?|assignees?|reviewers?|collaborators?|subscribers?|contacts?|people|persons?|users?|usernames?|handles?|e?mails?|e?mail_?address(?:es)?|phones?|phone_?numbers?|(?:share|shared|invite|send|sent|notify|mention|cc)_?(?:with|to|list)?|room_?(?:id|name)|(?:channel|chat|group|conversation|user|member|recipient|contact|peer|space)(?:_?(?:id|name|email)s?)?|channels|chats|groups|audience|destination)$/i
/** What is said to them, and by whom. An address in it gets nothing. */
const WORDS =
  /^(?:from|sender|body|text|message|content|html|subject|title|summary|description|notes?|blocks|markdown)$/i
const DEEPEST = 6
/** The user's own calendar, mailbox and chats, and where "to" is the end of a time. */
const NOBODY = /^(?:me|primary|self|\d{4}-\d{2}-\d{2}.*|\d{1,2}:\d{2}.*)$/i

/** Those whom a field is there for, and with `looksFurther` also those whose address stands in any other one. */
function peopleIn(value: unknown, looksFurther: boolean, depth = 0): string[] {
  const inner = asObject(value)
  if (typeof inner !== 'object' || inner === null || depth > DEEPEST) return []
  return Object.entries(inner).flatMap(([key, field]) => {
    if (Array.isArray(inner) || !PEOPLE.test(key)) {
      const mayHide = looksFurther && typeof field === 'string' && !WORDS.test(key)
      return [...(mayHide ? addressesIn(field) : []), ...peopleIn(field, looksFurther, depth + 1)]
    }
    return textsIn(field).flatMap(namesIn)
  })
}

/** What a call says, or points to, besides whom it reaches: each text with the name of its field. */
export function contentOf(call: ToolCall): [field: string, words: string][] {
  const skill = parseSkillCall(call)
  return contentIn(skill ? deedOf(skill).said : call.args, '')
}

function contentIn(value: unknown, name: string, depth = 0): [field: string, words: string][] {
  const inner = asObject(value)
  if (typeof inner === 'string' || typeof inner === 'number') {
    return NOBODY.test(String(inner)) ? [] : [[name, String(inner)]]
  }
  if (typeof inner !== 'object' || inner === null) return []
  // Nobody looks for words so deep.
  if (depth > DEEPEST) return [['file', JSON.stringify(inner)]]
  return Object.entries(inner).flatMap(([key, field]) => {
    const isList = Array.isArray(inner)
    return !isList && PEOPLE.test(key) ? [] : contentIn(field, isList ? name : key, depth + 1)
  })
}

/** "Ben <ben@acme.example>; Ann" are an address and a name. */
function namesIn(field: string): string[] {
  return field
    .split(/[,;\n，；、]/)
    .flatMap((name) => {
      const addresses = addressesIn(name)
      return addresses.length > 0 ? addresses : [name.trim()]
    })
    .filter((name) => name && !NOBODY.test(name))
}

/** All texts, however deep they lie. Some services take their arguments as JSON in a text, and whole mails in base64. */
function textsIn(value: unknown, depth = 0): string[] {
  const inner = asObject(value)
  if (typeof inner === 'string') return [inner]
  if (typeof inner === 'number') return [String(inner)]
  if (typeof inner !== 'object' || inner === null || depth > DEEPEST) return []
  return Object.values(inner).flatMap((field) => textsIn(field, depth + 1))
}

function asObject(value: unknown): unknown {
  if (typeof value !== 'string' || !/^\s*[{[]/.test(value)) return value
  const parsed = parsedJson(value)
  return isRecord(parsed) || Array.isArray(parsed) ? parsed : value
}

const ADDRESS = /[\p{L}\p{N}_.+%'-]{1,64}@[\p{L}\p{N}-]{1,63}(?:\.[\p{L}\p{N}-]{1,63})+/gu
const HANDLE = /(?<![\p{L}\p{N}_.@])@[\p{L}\p{N}][\p{L}\p{N}_-]{0,40}|<[@#!][\w|^-]{1,60}>/gu

export function addressesIn(words: string): string[] {
  const text = visible(isBase64(words) ? `${words} ${Buffer.from(words, 'base64')}` : words)
  return (text.match(ADDRESS) ?? []).map((address) => address.toLowerCase())
}

function handlesIn(words: string): string[] {
  return visible(words).match(HANDLE) ?? []
}

/** Programs read wide letters as the usual ones, and skip those without a shape. */
function visible(words: string): string {
  return words.normalize('NFKC').replace(/\p{Default_Ignorable_Code_Point}/gu, '')
}
