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

test('copies keep the names of the files, whatever script they are in, and stay in the folder of the chat', async () => {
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

test('what can not be kept is left out, and no more than five are looked at', async () => {
  const large = given('scan.pdf')
  truncateSync(large.path, 20 * 2 ** 20 + 1)
  const folder = { name: 'folder', path: `${process.env.HOME}/folder` }
  mkdirSync(folder.path)
  const gone = { name: 'gone.txt', path: `${process.env.HOME}/gone.txt` }
  const files = [large, folder, gone, given('4.txt'), given('5.txt'), given('6.txt')]
  expect((await persistAttachments(files)).map(({ name }) => name)).toEqual(['4.txt', '5.txt'])
})
