// Changes the tags and the other properties of a page for the user.

import { itemsIn, tagsIn } from '../../shared/knowledge/front-matter.ts'
import { isWrittenAsList, propertiesIn, textOf } from '../../shared/knowledge/front-properties.ts'
import { isSettable, SETTABLE_PROPERTIES } from '../../shared/knowledge/page-properties.ts'
import { changePage } from './change-pages.ts'
import { changeFront, withItems, withProperty } from './edit-front-matter.ts'

/**
 * Sets the tags of a page and returns them. New tags are simplified; tags that the page already has stay as they are.
 */
export async function setWikiTags(wiki: string, relPath: string, wanted: string[]): Promise<string[]> {
  let tags: string[] = []
  const change = (front: string) => {
    const present = tagsIn(front)
    tags = [...new Set(wanted.map((tag) => (present.includes(tag) ? tag : cleanTag(tag))))].filter(Boolean)
    return withItems(front, 'tags', tags)
  }
  changePage({ wiki, relPath, change: (page) => changeFront(page, change) })
  return tags
}

function cleanTag(tag: string): string {
  return tag
    .trim()
    .replace(/[[\]{}(),:;"'#&*!|>%@`\\]/g, '')
    .replace(/[\s-]+/g, '-')
    .toLowerCase()
    .slice(0, 30)
    .replace(/^-|-$/g, '')
}

/** Changes properties of a page and returns all that it has now. Null or an empty text removes a property. */
export async function setWikiFrontmatter(
  wiki: string,
  relPath: string,
  patch: Record<string, string | null>,
): Promise<Record<string, string>> {
  const changes = Object.entries(patch).map(([key, value]) => ({ key: key.trim(), value: value ?? '' }))
  const refused = changes.find(({ key }) => !isSettable(key))
  if (refused) {
    throw new Error(
      `"${refused.key}" is managed by Ombrel and can't be edited here. Properties you can set: ${SETTABLE_PROPERTIES.join(', ')}.`,
    )
  }

  let properties: Record<string, string> = {}
  const change = (front: string) => {
    const changed = changes.reduce((all, { key, value }) => withValue(all, key, value), front)
    properties = readProperties(changed)
    return changed
  }
  changePage({ wiki, relPath, change: (page) => changeFront(page, change) })
  return properties
}

function withValue(front: string, key: string, wanted: string): string {
  const value = wanted.replace(/[\r\n]+/g, ' ').trim()
  // Aliases are always a list. Other properties are one if another program has written them so.
  const isList = key.toLowerCase() === 'aliases' || propertiesIn(front, key).some(isWrittenAsList)
  if (!isList) return withProperty(front, key, quoted(value))
  const present = itemsIn(front, key)
  if (value === present.join(', ')) return front
  // The user separates items with commas, but existing items can contain one, such as "Lee, Ann". These are kept whole.
  const kept = present.filter((name) => /[,，]/.test(name) && value.includes(name))
  const others = kept.reduce((rest, name) => rest.replace(name, ''), value).split(/[,，]/)
  const named = [...kept, ...others.map((name) => name.replace(/["[\]\\]/g, '').trim()).filter(Boolean)]
  return named.length > 0 ? withItems(front, key, named) : withProperty(front, key, null)
}

function quoted(value: string): string | null {
  if (!value) return null
  return /^[\w./:@+-]+$/.test(value) ? value : JSON.stringify(value)
}

function readProperties(front: string): Record<string, string> {
  const read = propertiesIn(front).map(({ key, value }) => [key, textOf(value)])
  return Object.fromEntries(read.filter(([, value]) => value))
}
