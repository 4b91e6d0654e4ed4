// What the assistant says about itself and without being asked: its mood of the day, and the message about the last
// week.

import { textIn } from '../../../src/shared/interface-language.ts'

export function chooseMood(instructions: string, given: string) {
  const language = instructions.includes('Write the note in Chinese') ? 'zh' : 'en'
  const [, down = '0'] = /👎(\d+)/.exec(given) ?? []
  // A thumbs-down decides the mood before anything else is looked at.
  if (Number(down) > 0) {
    return { mood: '💪', note: textIn(language, { en: 'Rematch today', zh: '今天扳回一局' }) }
  }
  return given.startsWith('(')
    ? { mood: '☕', note: textIn(language, { en: 'Rested and ready', zh: '歇好了，开工' }) }
    : { mood: '😎', note: textIn(language, { en: 'On a roll', zh: '状态不错' }) }
}

/** Lists what is open, grouped by meeting as the request wants it. */
export function writeDigest(instructions: string, given: string): string {
  // Removes quote marks, since the patterns below expect items at the start of a line.
  const data = given.replace(/^> ?/gm, '')
  // A request for English beats both wordings that ask for Chinese.
  const isChinese =
    /write in CHINESE|or in Chinese if/.test(instructions) && !instructions.includes('write in ENGLISH')
  const language = isChinese ? 'zh' : 'en'
  const itemsOf = (name: string) => {
    // A section ends at the first blank line. If it is missing, the empty default gives no groups.
    const [, section = ''] = data.split(`${name} (`)
    const items = section.split('\n\n')[0]!.matchAll(/^- \[(.*?)\] (.*)$/gm)
    return Map.groupBy(items, ([, meeting]) => meeting!)
  }
  const listed = (name: string) =>
    [...itemsOf(name)].map(([meeting, items]) =>
      [`**${meeting}**`, ...items.map(([, , item]) => `- ${item}`)].join('\n'),
    )
  const [open, waiting] = [listed('OPEN ACTION ITEMS'), listed('WAITING ON OTHERS')]
  // Neither list has items when this is used, but a count above zero under another heading means
  // that something is open, so the text mustn't say otherwise.
  const nothing = /^OTHER OPEN .*: [1-9]/m.test(data)
    ? textIn(language, { en: 'A good week. Keep going!', zh: '这周不错，继续加油！' })
    : textIn(language, { en: 'Nothing is open. Enjoy it!', zh: '没有未完成的事，轻松一下！' })
  const owed = textIn(language, { en: 'Others still owe you:', zh: '还在等别人：' })
  const chip = textIn(language, { en: 'Remind me tomorrow of what is open', zh: '明天提醒我处理没做完的事' })
  // If only others owe something, the message starts with their list, and the suggestion at the
  // end is left out because it is about the user's own items.
  return [
    ...(open.length + waiting.length > 0 ? open : [nothing]),
    ...(waiting.length > 0 ? [owed, ...waiting] : []),
    ...(open.length > 0 ? [`>>> ${chip}`] : []),
  ].join('\n\n')
}
