// The front matter of a page, as the user edits it.

import { unquoteYaml } from '../../shared/front-matter.ts'
import { isSettable, SETTABLE_PROPERTIES } from '../../shared/page-properties.ts'
import { changePage } from './change-pages.ts'
import { joinPage, splitPage, withProperty } from './front-lines.ts'

const MOST_TAGS = 12

/** Answers the tags as they were written. */
export async function setWikiTags(wiki: string, relPath: string, wanted: string[]): Promise<string[]> {
  const tags = [...new Set(wanted.map(cleanTag))].filter(Boolean).slice(0, MOST_TAGS)
  const change = (page: string) => {
    const { lines, body, hasFront } = splitPage(page)
    return joinPage(withProperty(lines, 'tags', `tags: [${tags.join(', ')}]`), hasFront ? body : `\n${body}`)
  }
  changePage({ wiki, relPath, change })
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

/** Null or an empty text removes a property. Answers all that the page has now. */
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

  let properties: string[] = []
  const change = (page: string) => {
    const { lines, body } = splitPage(page)
    properties = changes.reduce((all, { key, value }) => withProperty(all, key, lineFor(key, value)), lines)
    if (properties.length === 0) return body
    return joinPage(properties, /^\r?\n/.test(body) ? body : `\n${body}`)
  }
  changePage({ wiki, relPath, change })
  return readProperties(properties)
}

function lineFor(key: string, wanted: string): string | null {
  const value = wanted.replace(/[\r\n]+/g, ' ').trim()
  const written = key.toLowerCase() === 'aliases' ? aliasList(value) : quoted(value)
  return written && `${key}: ${written}`
}

function quoted(value: string): string | null {
  if (!value) return null
  return /^[\w./:@+-]+$/.test(value) ? value : JSON.stringify(value)
}

/** The names of people and projects are read from a list only, which is parted at its commas. */
function aliasList(value: string): string | null {
  const names = value
    .split(/[,，]/)
    .map((name) => name.replace(/["[\]\\]/g, '').trim())
    .filter(Boolean)
    .map((name) => (/^[\p{L}\p{N}][\p{L}\p{N} .'’&-]*$/u.test(name) ? name : `"${name}"`))
  return names.length > 0 ? `[${names.join(', ')}]` : null
}

function readProperties(lines: string[]): Record<string, string> {
  const read = lines.map((line) => /^([\w-]+):(.*\S.*)$/.exec(line)).filter((found) => found !== null)
  return Object.fromEntries(read.map(([, key, value]) => [key!, unquoteYaml(value!)]))
}
