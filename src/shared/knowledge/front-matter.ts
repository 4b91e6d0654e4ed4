import { listOf, type Property, propertiesIn, textOf } from './front-properties.ts'

/**
 * The block between two lines "---" that may open a Markdown page; its group is the text between them. The last line may be
 * "..." too. Some programs begin their texts with a mark that nobody sees, which belongs to no line.
 */
const FRONTMATTER_RE = /^(?:\ufeff?---[ \t]*\r?\n(?:([\s\S]*?)\r?\n)??(?:---|\.{3})[ \t]*\r?(?:\n|$)|\ufeff)/

/** `head` is the whole block with its marker lines, so that `head + body` is the page again. */
export function splitFrontmatter(page: string): { head: string; front: string; body: string } {
  const [head = '', front = ''] = FRONTMATTER_RE.exec(page) ?? []
  return { head, front, body: page.slice(head.length) }
}

export function stripFrontmatter(page: string): string {
  return page.replace(FRONTMATTER_RE, '')
}

interface Front {
  /** The value of a property, in whatever case its key is; in one line, and empty when it has none. */
  field(key: string): string
  items(key: string): string[]
}

/** For who wants to know much of a page's front matter. */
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

/** The value of a property in the front matter, in one line; empty when it has none. */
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
