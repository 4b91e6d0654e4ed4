// Adds links to Markdown: to the people and projects that a text mentions, and for citations such as [[Pricing]].
// `link-target.ts` reads these links.

import type { KnowledgeEntity } from '../../../src/shared/contract/wiki.ts'
import { extOf, IMAGE_TYPES } from '../../../src/shared/documents.ts'
import { pageKey } from '../../../src/shared/knowledge/page-place.ts'
import { changeOutsideCode, changeProse, standalone } from '../../../src/shared/knowledge/prose.ts'
import { isEverydayWord } from '../../../src/shared/words/everyday-names.ts'
import { nameCase } from '../../../src/shared/words/name-case.ts'
import { nameFinder } from '../../../src/shared/words/names-in-text.ts'

/** Links the first mention of each entity to its page, unless its page is in `linked`, to which it adds the others. */
export function autoLinkEntities(
  markdown: string,
  entities: KnowledgeEntity[],
  linked = new Set<string>(),
): string {
  // There can be thousands of entities. Only those that the text mentions are looked for in each piece of prose.
  const find = nameFinder(entities)
  const forms = [...find(markdown).keys()]
    .map((entity) => ({ ...entity, id: pageKey(entity) }))
    .flatMap(({ id, name, aliases }) =>
      [...writtenForms(name), ...aliases].map((form) => ({ id, form: form.trim() })),
    )
    .filter(({ form }) => form.length >= 2)
    .sort((a, b) => b.form.length - a.form.length)
  const nameOrLink = (id: string, form: string) => {
    if (linked.has(id)) return form
    linked.add(id)
    return link(form, 'entity', id)
  }

  return changeProse(markdown, (prose) => {
    // Pieces with an odd index are names that were found already. No shorter name is looked for in them, since the "Ann" in
    // "Ann Lee" is not another person.
    let pieces = [prose]
    for (const { id, form } of forms) {
      if (!prose.includes(form)) continue
      const mention = standalone(form)
      pieces = pieces.flatMap((piece, index) => {
        const others = index % 2 === 0 ? splitAt(piece, mention) : [piece]
        return others.flatMap((text, position) => (position === 0 ? text : [nameOrLink(id, form), text]))
      })
    }
    return pieces.join('')
  })
}

/** Splits a text at each mention of a name. */
function splitAt(text: string, mention: RegExp): string[] {
  const parts: string[] = []
  let end = 0
  for (const { 0: name, index } of text.matchAll(new RegExp(mention, 'gv'))) {
    if (isEverydayWord(text, name, index)) continue
    parts.push(text.slice(end, index))
    end = index + name.length
  }
  return [...parts, text.slice(end)]
}

/**
 * Returns the forms in which a text may write a name. Names are often filed in small letters, but a single word in small letters
 * is not taken for a name: "we will focus" is not about a project called Focus.
 */
function writtenForms(name: string): string[] {
  const written = nameCase(name)
  return /\s/.test(name.trim()) ? [written, name] : [written]
}

/**
 * Turns each citation, written [[Title]] or [[Title|other words]], into a link that searches for the title. Pictures are
 * written ![[tomato.png]], and a page that other applications show inside this one is linked too.
 */
export function linkCitations(markdown: string): string {
  return changeOutsideCode(markdown, (prose) =>
    prose.replace(/(!?)\[\[([^[\]\n]{2,400})\]\]/g, (_, mark: string, written: string) => {
      // In a table, the line has a backslash, since it would end the cell.
      const cited = written.replaceAll('\\|', '|')
      const [file = cited, size = file] = mark ? cited.split('|') : []
      if (mark && IMAGE_TYPES.has(extOf(file)))
        return `![${/^[\dx]+$/.test(size) ? file : size}](${encoded(file)})`
      // A title can contain "|" too, but with spaces around it: "Acme | Kick-off".
      const [, title = cited, words = cited] =
        /^((?:[^|]|(?<= )\|(?= ))*[^\s|])\|([^\s|][^|]*)$/.exec(cited) ?? []
      // Written plainly, the line would end the cell of a table.
      return link(words.replaceAll('|', '\\|'), 'wikisearch', title)
    }),
  )
}

function link(text: string, kind: 'entity' | 'wikisearch', target: string): string {
  return `[${text}](#${kind}=${encoded(target)})`
}

export const linkToSearch = (title: string) => `#wikisearch=${encoded(title)}`

function encoded(target: string): string {
  // A text that was cut can end with half an emoji, which can't be encoded. A parenthesis would end the link.
  return encodeURIComponent(target.toWellFormed()).replace(/\(/g, '%28').replace(/\)/g, '%29')
}
