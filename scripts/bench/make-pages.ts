// Fills a home folder with knowledge pages, which are the same each time.

import { mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

const NEWEST = Date.UTC(2026, 8, 30) / 1000
const DAY = 24 * 60 * 60
const FOLDERS = ['raw/meetings', 'wiki', 'wiki/people', 'wiki/projects', 'raw/doc', 'raw/doc', 'raw/journal']
const SUBJECTS = [
  'Pricing',
  'Warehouse move',
  'Ann Lee',
  '季度规划',
  'Support queue',
  'Contract with Northpine',
]
const GIVEN =
  'Ann Lena Tomás Priya Sam Ines Yusuf Marta Kofi Elif Jonas Mei Olga Ravi Nora Hugo Aiko Pavel Zoe Idris'.split(
    ' ',
  )
const FAMILIES =
  'Lee Vogel Herrera Nair Okafor Costa Demir Nowak Mensah Kaya Berg Lin Petrova Rao Walsh Blanc Mori Novák Adler Cole Sato Ferri Lund Haas Roth'.split(
    ' ',
  )
const TEXT =
  'The importer still drops the last column, so the beta moves by a week. 下周三之前把合同发给法务。\n'

interface PageOptions {
  /** Returns the text of a page below its title. `titleAt` returns the title of any page. */
  write?(number: number, titleAt: (number: number) => string): string
  /** The folders of the pages, which are used in turn. */
  folders?: string[]
  /** When the newest page was changed, in seconds. */
  newest?: number
  /** The time between the changes of two pages, in seconds. */
  between?: number
}

/** Replaces the wiki "default" with one that has `count` pages. The title of the newest is "Newest of <count>". */
export function makePages(home: string, count: number, options: PageOptions = {}): void {
  const { write = () => TEXT.repeat(10), folders = FOLDERS, newest = NEWEST, between = DAY / 10 } = options
  const wiki = join(home, '.ombrel', 'wiki', 'default')
  rmSync(wiki, { recursive: true, force: true })
  for (const folder of folders) mkdirSync(join(wiki, folder), { recursive: true })
  const titleAt = (number: number) => (number === 0 ? `Newest of ${count}` : titleOf(folders, number))
  for (let number = 0; number < count; number++) {
    const path = join(wiki, pick(folders, number), `page-${number}.md`)
    const head = `---\nsource: "${pick(SUBJECTS, number)}.pdf"\nvia: file\n---\n# ${titleAt(number)}`
    writeFileSync(path, `${head}\n\n${write(number, titleAt)}`)
    const changed = Math.floor(newest - number * between)
    utimesSync(path, changed, changed)
  }
}

/** Returns the title of a page. People and projects have different names, as long as there are enough names. */
function titleOf(folders: string[], number: number): string {
  const folder = pick(folders, number)
  const nth = Math.floor(number / folders.length)
  const family = pick(FAMILIES, Math.floor(nth / GIVEN.length))
  if (folder === 'wiki/people') return `${pick(GIVEN, nth)} ${family}`
  return folder === 'wiki/projects' ? `${family} ${nth}` : `${pick(SUBJECTS, number)} ${number}`
}

function pick(items: string[], number: number): string {
  return items[number % items.length]!
}
