// Chips are answers that one tap gives. A text offers them in its last lines, each after ">>>".

export const MOST_CHIPS = 3

const CHIP_LINE = /^>>>?\s*(\S.*)$/
const FENCED = /```[a-z]*[ \t]*\n([\s\S]*?)```/gi
const IN_CODE = /^`(>>>?[^`]+)`$/
const LINK = /^\[([^\]]+)\]\([^)]+\)$/

/** Takes the chips off a text, with those that are not fit to be shown: only the others count towards the three. */
export function splitChips(text: string, isFit = (_chip: string) => true): { text: string; chips: string[] } {
  const lines = withPlainChips(text).split('\n')
  const chips: string[] = []
  while (lines.length > 0 && chips.length < MOST_CHIPS) {
    const line = lines.at(-1)!.trim()
    const chip = CHIP_LINE.exec(line)?.[1]
    if (line && !chip) break
    lines.pop()
    const label = chip?.replace(LINK, '$1')
    if (label && isFit(label)) chips.unshift(label)
  }
  return { text: lines.join('\n').trimEnd(), chips }
}

/** Models like to write their chips as code. */
function withPlainChips(text: string): string {
  return text
    .replace(FENCED, (block, body: string) => {
      const lines = body.split('\n').flatMap((line) => line.trim() || [])
      return lines.length > 0 && lines.every((line) => CHIP_LINE.test(line)) ? lines.join('\n') : block
    })
    .split('\n')
    .map((line) => IN_CODE.exec(line.trim())?.[1] ?? line)
    .join('\n')
}
