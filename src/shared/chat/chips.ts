// Chips are suggested answers that the user sends with one tap. A text of the assistant offers them in its last lines, each
// after ">>>".

export const MOST_CHIPS = 3

const CHIP_LINE = /^>>>?\s*(\S.*)$/
const FENCED = /```([^\n`]*)\n([\s\S]*?)```/g
const NO_PROGRAM = /^(?:te?xt|plain(?:text)?|markdown|md)?$/i
/** Python shows its own lines after ">>>", too. These have a call, an assignment or an import. */
const PYTHON = /^>>>\s*(?:import|from\s\S+\simport|def|print)\s|\w[([]\S|\w\s*=/
const IN_CODE = /^`(>>>?[^`]+)`$/
const LINK = /^\[([^\]]+)\]\([^)]+\)$/

/** Removes the chips from a text and returns the last three that are fit to be shown. */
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

/** Models often write their chips as code, which is removed here. */
function withPlainChips(text: string): string {
  return text
    .replace(FENCED, (block, kind: string, body: string) => {
      const lines = body.split('\n').flatMap((line) => line.trim() || [])
      const areChips = lines.length > 0 && lines.every((line) => CHIP_LINE.test(line) && !PYTHON.test(line))
      return areChips && NO_PROGRAM.test(kind.trim()) ? lines.join('\n') : block
    })
    .split('\n')
    .map((line) => IN_CODE.exec(line.trim())?.[1] ?? line)
    .join('\n')
}
