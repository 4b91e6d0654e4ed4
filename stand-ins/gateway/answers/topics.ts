// Divides a conversation into its topics: where somebody names the next topic, or else where people begin to use other words.

import { isChinese, type Sentence } from './speech.ts'
import { upper } from './wording.ts'

export interface Topic {
  /** The topic as a heading: "Start date". */
  name: string
  /** The topic in a sentence: "the start date". */
  phrase: string
  speech: Sentence[]
}

const NEXT_TOPIC = [
  /\blet's (?:start|begin) with ([^.,?]{3,40})[.,]/i,
  /\blet's talk about ([^.,?]{3,40})[.,]/i,
  /^(?:okay, )?(?:next|first|last)(?: topic| thing| question)?, ([^.,?]{3,40})[.,]/i,
  /^then (the \w+(?: \w+)?)\.$/i,
  /(?:^|，|。)(?:先说|接下来说|再说|最后是|最后说|最后一件事，|下一个是)([^。，？]{2,16})[。，]/,
]
const GOODBYE =
  /\b(?:bye|thanks, (?:both|everyone)|that's all|anything else)\b|再见|谢谢大家|就到这里|就先这样/i
/** If nobody names the topics, each has at least this many sentences. */
const SHORTEST = 14
/** A thing has to be mentioned in this many sentences to be a topic. In small talk, it is mentioned once or twice. */
const FEWEST_MENTIONS = 4

/** The topics of a conversation; none if they aren't clear. */
export function findTopics(speech: Sentence[]): Topic[] {
  const end = speech.findIndex((one, index) => index > speech.length * 0.7 && GOODBYE.test(one.text))
  const business = end < 0 ? speech : speech.slice(0, end)
  const named = business.flatMap((one, index) => {
    const phrase = NEXT_TOPIC.map((pattern) => pattern.exec(one.text)?.[1]).find(Boolean)
    return phrase && isThing(phrase) ? [{ phrase, index }] : []
  })
  if (named.length > 1 || (named.length === 1 && business.length < 2 * SHORTEST)) {
    return named.map(({ phrase, index }, at) => ({
      name: upper(phrase.replace(OWNER, '')),
      phrase: phrase.replace(OWNER, 'the '),
      speech: business.slice(index + 1, named[at + 1]?.index),
    }))
  }
  return cutByWords(business)
}

const OWNER = /^(?:the|our|your|my) /i

/** Whether a phrase names a thing, as "the start date" does and "thanks for coming" doesn't. */
function isThing(phrase: string): boolean {
  const words = phrase.replace(OWNER, '').match(/[a-z'’-]{3,}/gi) ?? []
  return words.length < 4 && wordsOf(phrase).length >= Math.max(1, words.length)
}

function cutByWords(speech: Sentence[]): Topic[] {
  // A short conversation may only be small talk.
  if (speech.length < 2 * SHORTEST) return []
  const words = speech.map((one) => new Set(wordsOf(one.text)))
  const cuts: number[] = [0]
  const similarity = (at: number) => {
    const before = new Set(words.slice(Math.max(0, at - 7), at).flatMap((set) => [...set]))
    const after = words.slice(at, at + 7).flatMap((set) => [...set])
    return after.filter((word) => before.has(word)).length / (after.length || 1)
  }
  const places = speech.map((_, at) => at).sort((a, b) => similarity(a) - similarity(b))
  const wanted = Math.min(5, Math.floor(speech.length / SHORTEST))
  for (const place of places) {
    if (cuts.length >= wanted) break
    if ([...cuts, speech.length].every((cut) => Math.abs(cut - place) >= SHORTEST / 2)) cuts.push(place)
  }
  cuts.sort((a, b) => a - b)
  const parts = cuts.map((cut, index) => speech.slice(cut, cuts[index + 1]))
  return parts.flatMap((part) => {
    const thing = thingOf(part, speech)
    return thing ? [{ name: upper(thing), phrase: `the ${thing}`, speech: part }] : []
  })
}

/** The thing that is mentioned in this part more often than in the rest. */
function thingOf(part: Sentence[], whole: Sentence[]): string | undefined {
  const uses = Map.groupBy(
    part.flatMap((one) => wordsOf(one.text)),
    (word) => word,
  )
  const frequent = [...uses.keys()].sort((a, b) => uses.get(b)!.length - uses.get(a)!.length).slice(0, 20)
  const [best] = frequent
    .map((word) => ({ word, here: naming(part, word), everywhere: naming(whole, word) }))
    .filter(({ here }) => here >= FEWEST_MENTIONS)
    .sort((a, b) => b.here ** 2 / b.everywhere - a.here ** 2 / a.everywhere)
  return best?.word
}

/** How many sentences use a word as the name of a thing. In English, it then has an article or the like before it. */
function naming(speech: Sentence[], word: string): number {
  const thing = new RegExp(`\\b(?:the|an?|our|your|their|my|this) (?:\\w+ )?${word}\\b`, 'i')
  return speech.filter(({ text }) => (isChinese(text) ? text.includes(word) : thing.test(text))).length
}

const COMMON = new Set(
  `about after again also always and anything are ask because been before but can could did didn does doing don
  each else even every everybody everything for from get give going good got great had has have hear her here him
  his how into isn its just know last let like look made make many may maybe mean might more most much must need never next
  not nothing now off okay one only other our out over own people perfect really right said same say see she
  should some somebody something still sure take talk tell than thank thanks that the their them then there these
  they thing things think this those three time today two until use very want was way week well went were what
  when where whether which while who why will with without work works would year yes you your i'll i'd i've it's
  that's don't didn't can't they're we'll we're there's he's she's what's let's first send write today
  tomorrow 我们 你们 他们 大家 一个 这个 那个 什么 怎么 可以 没有 不是 就是 还是 现在 今天 明天 昨天 时候 问题 觉得 知道
  如果 因为 所以 但是 不过 然后 已经 一下 一次 两个 应该 需要 可能 上次 下周 对方 别人 会上`.split(/\s+/),
)
const NUMBER = /^[\d一二两三四五六七八九十百千万]+$/
const segmenter = new Intl.Segmenter('zh', { granularity: 'word' })

export function wordsOf(text: string): string[] {
  const shortest = isChinese(text) ? 2 : 3
  return [...segmenter.segment(text.toLowerCase())]
    .filter(
      ({ segment, isWordLike }) =>
        isWordLike && segment.length >= shortest && !COMMON.has(segment) && !NUMBER.test(segment),
    )
    .map(({ segment }) => segment.replace(/'s$/, ''))
}
