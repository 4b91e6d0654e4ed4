// Changes the tags and properties of the open page. A change is shown at once, and replaced by what the core has stored as soon as
// it answers.

import type { PagePlace } from '../../../src/shared/contract/wiki.ts'
import { newestOnly } from '../../app/late-answers.ts'
import { showFailure, showUndoToast } from '../../app/toast.tsx'
import { ombrel } from '../../ombrel.ts'
import { languageNow } from '../../ui/language.ts'
import { loadPages } from '../known-pages.ts'
import { changeOpen, type Head, headOf, readText, shows, useOpenPage, whileSaving } from './page-state.ts'

const TEXTS = {
  en: {
    tagRemoved: (tag: string) => `Removed the tag “${tag}”`,
    tagsNotSaved: "Couldn't save tags",
    propertyRemoved: (key: string) => `Removed “${key}”`,
    propertyNotSaved: "Couldn't save that property",
  },
  zh: {
    tagRemoved: (tag: string) => `已移除标签「${tag}」`,
    tagsNotSaved: '没能保存标签',
    propertyRemoved: (key: string) => `已移除「${key}」`,
    propertyNotSaved: '没能保存这个属性',
  },
}
const texts = () => TEXTS[languageNow()]

const openPlace = (): PagePlace | null => useOpenPage.getState().page
const shownHead = (): Head => headOf(useOpenPage.getState()) ?? { tags: [], meta: {} }

export async function addTag(tag: string): Promise<void> {
  await saveTags([...shownHead().tags, tag], openPlace())
}

/**
 * Removes the tag and offers to undo that. The tags from before are read ahead of the save,
 * because `save` shows the shortened list at once and they couldn't be read from the state
 * afterwards.
 */
export async function removeTag(tag: string): Promise<void> {
  const page = openPlace()
  const before = shownHead().tags
  const isSaved = await saveTags(
    before.filter((other) => other !== tag),
    page,
  )
  // On a page that is still open, undo appends the tag to the tags it has by then, so later
  // changes stay. Of "a, b, c" without "b", that makes "a, c, b". For a page that isn't open, the
  // whole earlier list is written back, in its old order.
  const bringBack = () => (page && shows(page) ? addTag(tag) : saveTags(before, page))
  if (isSaved) showUndoToast(texts().tagRemoved(tag), { undo: bringBack })
}

function saveTags(tags: string[], page: PagePlace | null): Promise<boolean> {
  return save(page, 'tags', tags, texts().tagsNotSaved, (place) => ombrel.wiki.setTags({ ...place, tags }))
}

/** Null removes the property. Returns whether that worked. */
export async function saveProperty(key: string, value: string | null, page = openPlace()): Promise<boolean> {
  // Taking the key out gives the properties as they look after a removal. These are shown if the
  // new value is null or empty.
  const { [key]: before, ...others } = shownHead().meta
  const text = value?.trim()
  const meta = text ? { ...shownHead().meta, [key]: text } : others
  const isSaved = await save(page, 'meta', meta, texts().propertyNotSaved, (place) =>
    ombrel.wiki.setFrontmatter({ ...place, patch: { [key]: value } }),
  )
  // Undo is only offered if there was a value to bring back. It names the page explicitly, since
  // another one may be open by the time the user clicks.
  if (isSaved && !text && before)
    showUndoToast(texts().propertyRemoved(key), { undo: () => saveProperty(key, before, page) })
  return isSaved
}

/**
 * Tags and properties are counted apart, so that a newer change of the tags doesn't make the
 * answer to a change of the properties count as outdated.
 */
const begin = { tags: newestOnly(), meta: newestOnly() }

async function save<Kind extends keyof Head>(
  page: PagePlace | null,
  kind: Kind,
  wanted: Head[Kind],
  failure: string,
  store: (place: PagePlace) => Promise<Head[Kind]>,
): Promise<boolean> {
  if (!page) return false
  const place = { wiki: page.wiki, relPath: page.relPath }
  const isNewest = begin[kind]()
  // The answer to an earlier change, or its failure, must not replace a newer change.
  const show = (head: Partial<Head>) => isNewest() && changeOpen(place, head)
  show({ [kind]: wanted })
  const isSaved = await whileSaving(() => store(place)).then(
    (stored) => {
      show({ [kind]: stored })
      return true
    },
    (error) => {
      // Drops the value that was shown in advance, since the core didn't store it.
      show({ [kind]: undefined })
      showFailure(error, failure)
      return false
    },
  )
  // An overtaken change leaves the reloading to the newest one. This also runs after a failure, so
  // the page then shows what is really stored.
  if (isNewest()) {
    void loadPages()
    if (shows(place)) await readText(place)
  }
  // Tells whether this very change was stored, even if a newer one has replaced it on the screen.
  return isSaved
}
