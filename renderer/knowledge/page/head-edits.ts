// Tags and properties of the page. A change shows at once; the core then tells what it has made of it.

import type { PagePlace } from '../../../src/shared/contract/knowledge.ts'
import { friendlyError } from '../../app/error-text.ts'
import { showActionToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { loadPages } from '../known-pages.ts'
import { changeOpen, type Head, headOf, readText, shows, useOpenPage, whileSaving } from './page-state.ts'

export async function saveTags(tags: string[]): Promise<void> {
  await save('tags', tags, "Couldn't save tags", (place) => ombrel.wiki.setTags({ ...place, tags }))
}

/** null takes the property away. */
export async function saveProperty(key: string, value: string | null): Promise<void> {
  const head = headOf(useOpenPage.getState())
  if (!head) return
  const meta = { ...head.meta }
  if (value?.trim()) meta[key] = value.trim()
  else delete meta[key]
  await save('meta', meta, "Couldn't save that property", (place) =>
    ombrel.wiki.setFrontmatter({ ...place, patch: { [key]: value } }),
  )
}

const newest = { tags: 0, meta: 0 }

async function save<Kind extends keyof Head>(
  kind: Kind,
  wanted: Head[Kind],
  failure: string,
  store: (place: PagePlace) => Promise<Head[Kind]>,
): Promise<void> {
  const { page } = useOpenPage.getState()
  if (!page) return
  const place = { wiki: page.wiki, relPath: page.relPath }
  newest[kind] += 1
  const change = newest[kind]
  // Neither the answer to an earlier change nor its failure touches what was made of it since.
  const show = (head: Partial<Head>) => change === newest[kind] && changeOpen(place, head)
  show({ [kind]: wanted })
  try {
    const stored = await whileSaving(() => store(place))
    show({ [kind]: stored })
  } catch (error) {
    show({ [kind]: undefined })
    showActionToast(friendlyError(error, failure), 'error')
  }
  if (change !== newest[kind]) return
  void loadPages()
  if (shows(place)) await readText(place)
}
