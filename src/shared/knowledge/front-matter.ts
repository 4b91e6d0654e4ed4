import { listOf, type Property, propertiesIn, textOf } from './front-properties.ts'

/**
 * The front matter that a Markdown page may begin with: a block between two lines "---", of which the last may also be "...". The
 * group is the text between them. The invisible byte order mark, which some programs write first, is skipped.
 */
const FRONTMATTER_RE = /^(?:\ufeff?---[ \t]*\r?\n(?:([\s\S]*?)\r?\n)??(?:---|\.{3})[ \t]*\r?(?:\n|$)|\ufeff)/

/** `head` is the whole block with its marker lines, so that `head + body` is the page again. */
export function splitFrontmatter(page: string): { head: string; front: string; body: string } {
  const [block = '', written = ''] = FRONTMATTER_RE.exec(page) ?? []
  const isText = /^[ \t]*[^\s#]/m.test(written) && !PROPERTY.test(written)
  const [head, front] = isText ? [page.startsWith('\ufeff') ? '\ufeff' : '', ''] : [block, written]
  return { head, front, body: page.slice(head.length) }
}

/** A block that has lines but no property is a text between two rules. */
const PROPERTY = /^(?:[A-Za-z][\w-]*:(?!\/\/)|[^\s#:][^:\n]*:(?:\s|$))/m

export function stripFrontmatter(page: string): string {
  return splitFrontmatter(page).body
}

interface Front {
  /** The value of a property in one line; empty if there is none. Keys are compared without regard to capitals. */
  field(key: string): string
  items(key: string): string[]
}

/** Reads the front matter once, for callers that need several of its properties. */
export function readFront(front: string): Front {
  const properties = new Map<string, Property>()
  const named = (key: string) => properties.get(key.toLowerCase())
  for (const property of propertiesIn(front)) {
    const key = property.key.toLowerCase()
    if (!properties.has(key)) properties.set(key, property)
  }
  return {
    field(key) {
      const property = named(key)
      return property ? textOf(property.value) : ''
    },
    items(key) {
      const property = named(key)
      return (property && listOf(property)?.items.flatMap(({ text }) => text || [])) ?? []
    },
  }
}

/** The value of a property in the front matter, in one line; empty if there is none. */
export function fieldIn(front: string, key: string): string {
  return readFront(front).field(key)
}

/** The tags of a page's front matter. */
export function tagsIn(front: string): string[] {
  return itemsIn(front, 'tags')
}

/** The other names of a person or project, in the front matter of its page. */
export function aliasesIn(front: string): string[] {
  return itemsIn(front, 'aliases')
}

export function itemsIn(front: string, key: string): string[] {
  return readFront(front).items(key)
}
