// Makes texts of knowledge pages, and questions about them. They are the same each time. The words are made up, but as in a
// real language, some are frequent and most are rare.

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

/** Returns a random number below `count`. Small numbers are much more frequent than large ones. */
export const mostlySmall = (count: number) => Math.floor(count ** random()) - 1

/** Returns the made-up word with this number. */
export function word(number: number): string {
  const rest = Math.floor(number / SYLLABLES.length)
  return (rest > 0 ? word(rest) : '') + SYLLABLES[number % SYLLABLES.length]
}

function chineseWords(): string {
  const length = 3 + Math.floor(random() * 12)
  return Array.from({ length }, () => String.fromCharCode(0x4e00 + mostlySmall(CHINESE_CHARACTERS))).join('')
}

/** Returns the texts of `count` pages. A third of them are in Chinese. */
export function pageTexts(count: number): string[] {
  return Array.from({ length: count }, (_, number) => {
    let text = `---\ntitle: "Page ${number}"\ntags: [t${number % 9}]\n---\n# ${word(number)}\n\n`
    while (text.length < PAGE_LENGTH) {
      text += number % 3 === 0 ? `${chineseWords()}，` : `${word(mostlySmall(WORDS))} `
      if (random() < 0.004) text += `\n## ${word(mostlySmall(WORDS))}\n`
    }
    // Copies the text into a single string, as it is after reading a file.
    return Buffer.from(text).toString()
  })
}

/** Returns questions of a few words. A third of them are in Chinese. */
export function makeQuestions(count: number): string[] {
  return Array.from({ length: count }, (_, number) => {
    if (number % 3 === 0) return chineseWords().slice(0, 5)
    return Array.from({ length: 2 + (number % 3) }, () => word(20 + mostlySmall(WORDS / 2))).join(' ')
  })
}
