import { mkdirSync, readFileSync, truncateSync, writeFileSync } from 'node:fs'
import { basename } from 'node:path'
import { expect, test } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { persistAttachments } from './attachments.ts'

useFreshHome()

function given(name: string, content = name): { name: string; path: string } {
  const path = `${process.env.HOME}/${name}`
  writeFileSync(path, content)
  return { name, path }
}

test('copies keep their file names in any script and never land outside the attachments folder', async () => {
  const report = given('Отчёт – Q3 (final).pdf')
  const twin = { ...report, name: '../../.ssh/Q3: fi\u202Enal?.pdf' }
  const kept = await persistAttachments([report, twin, { ...report, name: '..' }])
  expect(kept.map(({ path }) => basename(path))).toEqual([
    'Отчёт – Q3 (final).pdf',
    'Q3_ fi_nal_.pdf',
    'file',
  ])
  for (const { path } of kept) {
    expect(path.startsWith(`${dataPath('chat-attachments')}/`)).toBe(true)
    expect(readFileSync(path, 'utf8')).toBe('Отчёт – Q3 (final).pdf')
  }
  expect(kept[0]).toMatchObject({ name: report.name, size: 29 })
})

test('only the first five files are considered, without folders and files that are missing or too large', async () => {
  const large = given('scan.pdf')
  truncateSync(large.path, 20 * 2 ** 20 + 1)
  const folder = { name: 'folder', path: `${process.env.HOME}/folder` }
  mkdirSync(folder.path)
  const gone = { name: 'gone.txt', path: `${process.env.HOME}/gone.txt` }
  const files = [large, folder, gone, given('4.txt'), given('5.txt'), given('6.txt')]
  expect((await persistAttachments(files)).map(({ name }) => name)).toEqual(['4.txt', '5.txt'])
})
