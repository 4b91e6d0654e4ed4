// 别 ("don't") is also the end of other words: 特别提醒 is "remind especially", and 分别发 is "send to each".
const CHINESE = /(?<![特分个区识])别[再老]?[提说烦发催]|不[用要]再?(?:提醒|提了|说了|发了|管)|太[吵烦多]了/
const ENGLISH =
  /stop (?:reminding|telling|nagging|sending)|don['’]?t (?:remind|tell|bring|nag)|no more (?:reminders|of these)|too (?:many|noisy)/i

/** Whether the user asks the assistant to stop bringing things up. */
export function isUnwelcome(words: string): boolean {
  return CHINESE.test(words) || ENGLISH.test(words)
}
