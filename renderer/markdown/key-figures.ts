// Finds the amounts, percentages, counts and dates that people look for in a summary, which are then shown in bold. Names and
// codes (Q4, GPT-4), clock times, ISO dates, ratios and paths contain digits too, but are not key figures.

const MONTH =
  '(?:January|February|March|April|May|June|July|August|September|October|November|December|' +
  'Jan|Feb|Mar|Apr|Jun|Jul|Aug|Sept|Sep|Oct|Nov|Dec)'

const CURRENCY = '[$€£¥￥]'
const NUMBER = String.raw`\d+(?:[.,]\d+)*(?!\d)`
const SCALE = '(?:[%‰×万亿千百]|[kmbx](?![a-z]))'
// "个月" counts months, but in "个月台" it counts platforms (月台).
const UNIT =
  '(?:个月(?!台)|小时|分钟|美元|美金|欧元|英镑|人民币|[人位名天日周月年次倍元块座席家台套件条页秒岁])'

const DATE = String.raw`\b${MONTH}\s\d{1,2}(?:st|nd|rd|th)?\b`
const AMOUNT = String.raw`(?:${CURRENCY}\s?)?${NUMBER}(?:\s?${SCALE})?(?:\s?${UNIT})?(?:\s${MONTH}\b)?`

// An amount matches whole or not at all: the look-ahead with its back-reference keeps the expression from matching only the "1"
// of "1.5GB" or the "48" of "48%-50%".
const FIGURE = new RegExp(String.raw`${DATE}|(?<![a-z\d.,:/_-])(?=(${AMOUNT}))\1(?![a-z:/-])`, 'gi')

export interface TextPiece {
  text: string
  figure: boolean
}

/** Splits the whole text into key figures, marked with `figure`, and what stands between them. */
export function splitKeyFigures(text: string): TextPiece[] {
  const pieces: TextPiece[] = []
  let end = 0
  const add = (to: number, figure: boolean) => {
    if (to > end) pieces.push({ text: text.slice(end, to), figure })
    end = to
  }
  for (const match of text.matchAll(FIGURE)) {
    add(match.index, false)
    add(match.index + match[0].length, true)
  }
  add(text.length, false)
  return pieces
}
