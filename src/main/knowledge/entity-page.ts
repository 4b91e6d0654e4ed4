// How the page of a person or project is laid out.

import { splitFrontmatter, unquoteYaml } from '../../shared/front-matter.ts'

/** What a page is called, without what only tells two of a name apart: "Ann Lee (Acme)" is "Ann Lee". */
export function displayName(page: string): string {
  const { front, body } = splitFrontmatter(page)
  const title = titleIn(front) || headingIn(body)
  return title.replace(/[(（][^()（）]*[)）]$/, '').trim()
}

export function titleIn(front: string): string {
  return unquoteYaml(/^title:(.*)$/m.exec(front)?.[1] ?? '').trim()
}

function headingIn(body: string): string {
  const heading = /^#[ \t]+(\S.*)$/m.exec(body)?.[1]?.trim() ?? ''
  // Markdown lets a heading end as it begins.
  return heading.replace(/(?<=\s)#+$/, '').trim()
}
