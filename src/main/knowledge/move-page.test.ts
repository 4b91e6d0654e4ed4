import { existsSync, readdirSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { useFreshHome } from '../../testing/fresh-home.ts'
import { readData, writeData } from '../../testing/stored-meeting.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { moveWikiPage } from './move-page.ts'
import { listWikiPages } from './page-list.ts'

/** Macs usually take "Plan" and "plan" for the same name. */
const disk = vi.hoisted(() => ({ ignoresCase: false, isFull: false }))
vi.mock('node:fs', async (original) => {
  const fs = await original<typeof import('node:fs')>()
  const isThere = (path: string) => {
    const [, folder, name] = /^(.*)\/(.*)$/.exec(path)!
    return (
      fs.existsSync(folder!) &&
      fs.readdirSync(folder!).some((one) => one.toLowerCase() === name!.toLowerCase())
    )
  }
  return {
    ...fs,
    existsSync: (path: string) => (disk.ignoresCase ? isThere(path) : fs.existsSync(path)),
    copyFileSync(...given: Parameters<typeof fs.copyFileSync>) {
      if (disk.isFull) throw Object.assign(new Error('ENOSPC'), { code: 'ENOSPC', syscall: 'copyfile' })
      fs.copyFileSync(...given)
    },
  }
})

useFreshHome()
const assets = (wiki: string) => readdirSync(dataPath('wiki', wiki, 'raw/doc/assets')).sort()

test('a page is moved together with its own files', async () => {
  writeData('wiki/work/raw/doc/plan.md', '# Plan\n![](assets/plan-2.png)')
  writeData('wiki/work/raw/doc/plan-3.md', '# Another plan')
  for (const name of ['plan.PDF', 'plan-2.png', 'plan-3.png', 'plan-b.png', 'other.png'])
    writeData(`wiki/work/raw/doc/assets/${name}`, name)
  expect(await moveWikiPage('work', 'raw/doc/plan.md', 'work')).toEqual({
    wiki: 'work',
    relPath: 'raw/doc/plan.md',
  })
  expect(await moveWikiPage('work', 'raw/doc/plan.md', 'new')).toEqual({
    wiki: 'new',
    relPath: 'raw/doc/plan.md',
  })
  expect(assets('new')).toEqual(['plan-2.png', 'plan.PDF'])
  expect(assets('work')).toEqual(['other.png', 'plan-3.png', 'plan-b.png'])
  expect((await listWikiPages()).map(({ wiki, title }) => [wiki, title]).sort()).toEqual([
    ['new', 'Plan'],
    ['work', 'Another plan'],
  ])
})

test('on a full disk, a page stays with its picture, and the user is told why', async () => {
  writeData('wiki/work/raw/doc/plan.md', '![](assets/plan.png)')
  writeData('wiki/work/raw/doc/assets/plan.png', 'picture')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  disk.isFull = true
  await expect(moveWikiPage('work', 'raw/doc/plan.md', 'new')).rejects.toThrow('disk is full')
  disk.isFull = false
  expect([readData('wiki/work/raw/doc/plan.md'), assets('work')]).toEqual([
    '![](assets/plan.png)',
    ['plan.png'],
  ])
})

test('two pages with the same title each keep the pictures that they show', async () => {
  writeData('wiki/work/raw/doc/plan.md', '![](assets/plan.png) ![](assets/plan-2.png)')
  writeData('wiki/work/raw/doc/plan-2.md', '![](assets/plan-3.png) ![](assets/plan.png)')
  for (const name of ['plan.png', 'plan-2.png', 'plan-3.png'])
    writeData(`wiki/work/raw/doc/assets/${name}`, name)
  await moveWikiPage('work', 'raw/doc/plan-2.md', 'new')
  expect(assets('new')).toEqual(['plan-3.png', 'plan.png'])
  expect(assets('work')).toEqual(['plan-2.png', 'plan.png'])
})

test('a picture that another program has named is copied, since other pages may show it too', async () => {
  const text = '![](assets/My%20photo.png) ![[assets/My photo.png]] ![](assets/b.png)'
  writeData('wiki/work/wiki/plan.md', text)
  for (const name of ['My photo.png', 'b.png', 'other.png']) writeData(`wiki/work/wiki/assets/${name}`, name)
  writeData('wiki/new/wiki/assets/My photo.png', 'left')
  await moveWikiPage('work', 'wiki/plan.md', 'new')
  const inNew = ['My photo.png', 'plan.png', 'b.png'].map((name) => readData(`wiki/new/wiki/assets/${name}`))
  expect(inNew).toEqual(['left', 'My photo.png', 'b.png'])
  expect(readData('wiki/new/wiki/plan.md')).toBe(
    '![](assets/plan.png) ![[assets/plan.png]] ![](assets/b.png)',
  )
  expect(readdirSync(dataPath('wiki/work/wiki/assets'))).toHaveLength(3)
})

test('files with the same names in the new folder are not overwritten', async () => {
  writeData('wiki/home/raw/doc/assets/plan.png', 'left')
  writeData('wiki/work/raw/doc/assets/plan.png', 'mine')
  writeData('wiki/work/raw/doc/assets/plan-2.png', 'too')
  writeData(
    'wiki/work/raw/doc/plan.md',
    '---\nimages: [assets/plan.png, assets/plan-2.png]\n---\n![](assets/plan.png)',
  )
  await moveWikiPage('work', 'raw/doc/plan.md', 'home')
  expect(readData('wiki/home/raw/doc/plan.md')).toBe(
    '---\nimages: [assets/plan-3.png, assets/plan-2.png]\n---\n![](assets/plan-3.png)',
  )
  expect(
    ['plan', 'plan-2', 'plan-3'].map((name) => readData(`wiki/home/raw/doc/assets/${name}.png`)),
  ).toEqual(['left', 'too', 'mine'])
  expect(existsSync(dataPath('wiki/work/raw/doc/plan.md'))).toBe(false)
})

test('a picture whose name differs only in case from that of another stays beside it', async () => {
  writeData('wiki/home/raw/doc/assets/plan.png', 'other')
  writeData('wiki/work/raw/doc/assets/Plan.png', 'mine')
  writeData('wiki/work/raw/doc/plan.md', '![](assets/Plan.png)')
  disk.ignoresCase = true
  await moveWikiPage('work', 'raw/doc/plan.md', 'home')
  disk.ignoresCase = false
  expect(assets('home')).toEqual(['plan-2.png', 'plan.png'])
  expect(readData('wiki/home/raw/doc/plan.md')).toBe('![](assets/plan-2.png)')
})

test.each([
  ['work', 'home', 'A page with this name already exists in that wiki.'],
  ['work', 'shared', 'Shared pages stay where they are'],
  ['shared', 'work', 'Shared pages stay where they are'],
  ['work', '../home', 'Invalid wiki name'],
  ['work', '.hidden', 'Invalid wiki name'],
  ['none', 'new', 'ENOENT'],
])('moving a page from the wiki %j to %j fails', async (from, to, refusal) => {
  writeData('wiki/work/wiki/a.md', 'mine')
  writeData('wiki/home/wiki/a.md', 'other')
  await expect(moveWikiPage(from, 'wiki/a.md', to)).rejects.toThrow(refusal)
  expect([readData('wiki/work/wiki/a.md'), readData('wiki/home/wiki/a.md')]).toEqual(['mine', 'other'])
  expect(existsSync(dataPath('wiki/new'))).toBe(false)
})
