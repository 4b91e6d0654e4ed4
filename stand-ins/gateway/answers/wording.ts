// Turns spoken sentences into written ones, with simple rules that don't understand them.

import { type InterfaceLanguage, textIn } from '../../../src/shared/interface-language.ts'
import { isChinese, isNamed, type Sentence } from './speech.ts'

const FILLER = [
  /^(?:okay|ok|well|yes|yeah|no|sure|right|great|good|perfect|fine|alright|oh|ah|hm|honestly|actually|exactly|sorry|thank you|thanks|of course|understood|agreed|so|then|and|but)[,.:!] /i,
  /^(?:so|then|and|but|also) (?=\S)/i,
  /^(?:let's|i think(?: that)?|i'd say|we decided:|we're agreed:|we agreed:) /i,
  /^(?:好的?|嗯|对|哦|是的|明白|同意|没问题|太好了|哈哈|那|另外|还有|理解理解|可以|所以|但是)[，。！]/,
  /^(?:那就|那我们|那|所以|但是)(?=\S)/,
]
const PERSONAL = /\b(?:I|I'm|I've|I'd|I'll|my|me|you|your)\b|[我你您]/i

/** A sentence without the words that people only say, such as "well" or "I think" at the beginning. */
export function written(text: string): string {
  let rest = text.replace(/[.。!！]$/, '')
  for (let before = ''; before !== rest; ) {
    before = rest
    for (const filler of FILLER) rest = rest.replace(filler, '')
  }
  return upper(rest.replace(/^we start/i, 'Start'))
}

/** What somebody said, with the time in the transcript. A sentence about themselves is quoted with their name. */
export function statement(one: Sentence): string {
  const text = written(one.text)
  const own = PERSONAL.test(text) && isNamed(one.who)
  if (!own) return text + anchor(one)
  return (isChinese(text) ? `${one.who}：「${text}」` : `${one.who}: “${text}”`) + anchor(one)
}

/** The task in a promise: "I'll send you the list, and …" becomes "Send Tomas the list". */
export function task({ text, who, before }: Sentence): string {
  const english = /\b(?:I(?:'ll| will|'m going to)|remind me to) (.+)/i.exec(text)?.[1]
  const chinese = /(?:我(?:来|负责|会|马上|去)?|记得)(.+)/.exec(text)?.[1]
  const [first = ''] = (english ?? chinese ?? text).split(
    /, (?:and|but|so|then|before)\b|。|；|，(?=[我不先但])/,
  )
  return written(first)
    .replace(/\bboth of you\b/, 'everybody')
    .replace(/\byou\b/, firstName(before, 'them'))
    .replace(/\bme\b/, firstName(who, 'them'))
    .replace(/\bmy\b/g, 'the')
    .replace(/您|你(?!们)/, firstName(before, '对方'))
}

/** A promise with the name of the person who made it. */
export function promise(one: Sentence): string {
  const what = task(one)
  if (isChinese(what)) return `${voice(one.who, 'zh')}：${what}`
  return `${upper(voice(one.who))}: ${lower(what)}`
}

/** How a summary names a speaker of the transcript. */
export function voice(who: string, language: InterfaceLanguage = 'en'): string {
  if (isNamed(who)) return who
  if (/^(?:you|mic)$/i.test(who)) return textIn(language, { en: 'you', zh: '你' })
  // With one microphone for a whole room, the speakers can't be told apart.
  if (/^room$/i.test(who)) return textIn(language, { en: 'somebody', zh: '有人' })
  return textIn(language, { en: 'the other participant', zh: '对方' })
}

const CHINESE_HEADINGS: Record<string, string> = {
  'Key Discussion Points': '讨论要点',
  'By person': '每人要点',
  Decisions: '决定事项',
  'Open Questions': '待定事项',
}

export function heading(name: string, language: InterfaceLanguage): string {
  return `## ${textIn(language, { en: name, zh: CHINESE_HEADINGS[name] ?? name })}`
}

export function anchor({ at }: Sentence): string {
  return at ? ` [@${at}]` : ''
}

export function lower(text: string): string {
  return text.charAt(0).toLowerCase() + text.slice(1)
}

export function upper(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1)
}

function firstName(who: string, otherwise: string): string {
  return isNamed(who) ? who.split(' ')[0]! : otherwise
}
