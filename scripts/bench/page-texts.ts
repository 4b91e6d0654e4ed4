// Texts of knowledge pages, the same ones at every run. The words are made up, but some are frequent and most are rare, as
// in a language.

const SYLLABLES =
  'ba ce di fo gu ha je ki lo mu na pe ri so tu va we xi yo za bra cle dri flo gru sta tre pli sho qua'.split(
    ' ',
  )
const WORDS = 20_000
const CHINESE_CHARACTERS = 3000
const PAGE_LENGTH = 3000

let seed = 5
function random(): number {
  seed = (seed * 48_271) % 2_147_483_647
  return seed / 2_147_483_647
}

/** A number below `count`, and a small one far more often than a large one. */
export const often = (count: number) => Math.floor(count ** random()) - 1

export function word(number: number): string {
  const rest = Math.floor(number / SYLLABLES.length)
  return (rest > 0 ? word(rest) : '') + SYLLABLES[number % SYLLABLES.length]
}

function chineseWords(): string {
  const length = 3 + Math.floor(random() * 12)
  return Array.from({ length }, () => String.fromCharCode(0x4e00 + often(CHINESE_CHARACTERS))).join('')
}

/** A third of them are Chinese. */
export function pageTexts(count: number): string[] {
  return Array.from({ length: count }, (_, number) => {
    let text = `---\ntitle: "Page ${number}"\ntags: [t${number % 9}]\n---\n# ${word(number)}\n\n`
    while (text.length < PAGE_LENGTH) {
      text += number % 3 === 0 ? `${chineseWords()}，` : `${word(often(WORDS))} `
      if (random() < 0.004) text += `\n## ${word(often(WORDS))}\n`
    }
    // In one piece, as a file is read.
    return Buffer.from(text).toString()
  })
}

/** Questions of two to four words, a third of them Chinese. */
export function makeQuestions(count: number): string[] {
  return Array.from({ length: count }, (_, number) => {
    if (number % 3 === 0) return chineseWords().slice(0, 5)
    return Array.from({ length: 2 + (number % 3) }, () => word(20 + often(WORDS / 2))).join(' ')
  })
}
