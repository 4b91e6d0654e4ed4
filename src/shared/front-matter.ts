/**
 * The block between two lines "---" that may open a Markdown page; its group is the text between them. Some programs begin
 * their texts with a mark that nobody sees, which belongs to no line.
 */
const FRONTMATTER_RE = /^(?:\ufeff?---\r?\n(?:([\s\S]*?)\r?\n)??---\r?(?:\n|$)|\ufeff)/

/** `head` is the whole block with its marker lines, so that `head + body` is the page again. */
export function splitFrontmatter(page: string): { head: string; front: string; body: string } {
  const [head = '', front = ''] = FRONTMATTER_RE.exec(page) ?? []
  return { head, front, body: page.slice(head.length) }
}

export function stripFrontmatter(page: string): string {
  return page.replace(FRONTMATTER_RE, '')
}

/** The text that a value of the front matter stands for, with or without quotes. */
export function unquoteYaml(raw: string): string {
  const value = raw.trim()
  if (/^'.*'$/s.test(value)) return value.slice(1, -1)
  if (!/^".*"$/s.test(value)) return value
  try {
    return JSON.parse(value)
  } catch {
    return value.slice(1, -1)
  }
}

/** The value of a property in the front matter; empty when it has none. */
export function fieldIn(front: string, key: string): string {
  return unquoteYaml(new RegExp(`^${key}:(.*)$`, 'm').exec(front)?.[1] ?? '').trim()
}

/** The tags of a page's front matter. */
export function tagsIn(front: string): string[] {
  return itemsOf('tags', front)
}

/** The other names of a person or project, in the front matter of its page. */
export function aliasesIn(front: string): string[] {
  return itemsOf('aliases', front)
}

/** The items stand in a list on the key's own line, or each on an indented line of its own. */
function itemsOf(key: string, front: string): string[] {
  const inline = new RegExp(`^${key}:[^\\S\\n]*\\[([^\\]\\n]*)\\]`, 'm').exec(front)
  const below = new RegExp(`^${key}:[^\\S\\n]*\\n((?:[ \\t]+-[ \\t]+[^\\n]*\\n?)+)`, 'm')
  const items = inline
    ? inline[1]!.split(',')
    : (below.exec(front)?.[1] ?? '').split('\n').map((line) => line.replace(/^\s*-/, ''))
  // A comma inside quotes parts an item too, so that a quote may stand on one side only.
  return items.map((item) => item.trim().replace(/^["']|["']$/g, '')).filter(Boolean)
}
