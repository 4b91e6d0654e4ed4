// Fills a home folder with knowledge pages, the same ones at every run: node scripts/bench/make-pages.ts <home> [count]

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

/** Replaces the wiki "default" by one with so many pages; the newest is called "Newest of <count>". */
export function makePages(home: string, count: number): void {
  const wiki = join(home, '.ombrel', 'wiki', 'default')
  rmSync(wiki, { recursive: true, force: true })
  for (const folder of FOLDERS) mkdirSync(join(wiki, folder), { recursive: true })
  for (let number = 0; number < count; number++) {
    const subject = SUBJECTS[number % SUBJECTS.length]!
    const folder = FOLDERS[number % FOLDERS.length]!
    const title = number === 0 ? `Newest of ${count}` : titleOf(folder, subject, number)
    const path = join(wiki, folder, `page-${number}.md`)
    writeFileSync(path, `---\nsource: "${subject}.pdf"\nvia: file\n---\n# ${title}\n\n${TEXT.repeat(10)}`)
    const changed = NEWEST - (number * DAY) / 10
    utimesSync(path, changed, changed)
  }
}

/** People and projects each have a name of their own, as far as there are names. */
function titleOf(folder: string, subject: string, number: number): string {
  const nth = Math.floor(number / FOLDERS.length)
  const [given, family] = [
    GIVEN[nth % GIVEN.length]!,
    FAMILIES[Math.floor(nth / GIVEN.length) % FAMILIES.length]!,
  ]
  if (folder === 'wiki/people') return `${given} ${family}`
  return folder === 'wiki/projects' ? `${family} ${nth}` : `${subject} ${number}`
}

if (import.meta.main) makePages(process.argv[2]!, Number(process.argv[3] ?? 1000))
