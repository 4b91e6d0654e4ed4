import { expect, test, vi } from 'vitest'
import { installFakeCore } from '../../testing/fake-core.ts'

const core = installFakeCore({})
const { loadPreview } = await import('./page-preview.ts')

const hit = (relPath: string, title: string) => ({
  wiki: 'work',
  section: 'wiki',
  relPath,
  title,
  mtime: 0,
  snippet: '',
  matchStart: 0,
  matchLen: 0,
  hits: 0,
})

test('reads a page once for the previews of all links to it', async () => {
  vi.useFakeTimers()
  const content =
    '---\ntags: [a]\n---\n# Supplier *onboarding*\n\n![map](map.png)\n## Steps\nThe **new** [process](x.md)\nfor [[Suppliers|them]].'
  core.answers['wiki:read'] = () => ({ content })
  const target = { kind: 'page', wiki: 'work', relPath: 'plans/onboarding.md' } as const

  const previews = await Promise.all([loadPreview(target), loadPreview({ ...target })])
  expect(previews[0]).toEqual({ title: 'Supplier *onboarding*', text: 'The new process for Suppliers.' })
  expect(core.asked).toEqual(['wiki:read'])

  core.answers['wiki:read'] = () => ({ content: '' })
  vi.advanceTimersByTime(15_000)
  expect(await loadPreview(target)).toEqual({ title: 'onboarding', text: '' })
  vi.useRealTimers()
})

test('previews for a search the page with that title, or else the first hit', async () => {
  core.answers['wiki:read'] = ({ relPath }) => ({ content: `It is ${relPath}` })
  core.answers['wiki:search'] = () => [hit('Budget 2026.md', 'Budget 2026'), hit('Budget.md', 'Budget')]
  expect(await loadPreview({ kind: 'search', query: 'budget' })).toEqual({
    title: 'Budget',
    text: 'It is Budget.md',
  })
  expect(await loadPreview({ kind: 'search', query: 'money' })).toMatchObject({ title: 'Budget 2026' })
})

test('tries again when there was no preview', async () => {
  core.answers['wiki:search'] = () => []
  expect(await loadPreview({ kind: 'search', query: 'later' })).toBeNull()
  core.answers['wiki:search'] = () => [hit('Later.md', 'Later')]
  expect(await loadPreview({ kind: 'search', query: 'later' })).toMatchObject({ title: 'Later' })
})
