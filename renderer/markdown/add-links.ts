// Makes links of what texts about meetings mention and cite, in the forms that `link-target.ts` reads.

import type { KnowledgeEntity } from '../../src/shared/contract/knowledge.ts'
import { pageKey } from '../../src/shared/knowledge/page-place.ts'
import { changeOutsideCode, changeProse, standalone } from '../../src/shared/knowledge/prose.ts'
import { nameCase } from '../../src/shared/words/name-case.ts'
import { nameFinder } from '../../src/shared/words/names-in-text.ts'

/** Links the first mention of each entity to its page; `selfId` is the page being read. */
export function autoLinkEntities(markdown: string, entities: KnowledgeEntity[], selfId?: string): string {
  // One look at the text leaves a handful of thousands, each of which would be sought in each piece of prose.
  const find = nameFinder(entities)
  const forms = [...find(markdown).keys()]
    .map((entity) => ({ ...entity, id: pageKey(entity) }))
    .flatMap(({ id, name, aliases }) =>
      [...writtenForms(name), ...aliases].map((form) => ({ id, form: form.trim() })),
    )
    .filter(({ form }) => form.length >= 2)
    .sort((a, b) => b.form.length - a.form.length)
  const linked = new Set([selfId])
  const nameOrLink = (id: string, form: string) => {
    if (linked.has(id)) return form
    linked.add(id)
    return link(form, 'entity', id)
  }

  return changeProse(markdown, (prose) => {
    // Every other piece is a name already, where no shorter one is meant: "Ann" in "Ann Lee" is nobody else.
    let pieces = [prose]
    for (const { id, form } of forms) {
      if (!prose.includes(form)) continue
      const mention = standalone(form)
      pieces = pieces.flatMap((piece, index) => {
        const others = index % 2 === 0 ? piece.split(mention) : [piece]
        return others.flatMap((text, position) => (position === 0 ? text : [nameOrLink(id, form), text]))
      })
    }
    return pieces.join('')
  })
}

/** Names are often filed in small letters. A single word in them is no name: "we will focus" is about no project. */
function writtenForms(name: string): string[] {
  const written = nameCase(name)
  return /\s/.test(name.trim()) ? [written, name] : [written]
}

/** Makes each citation, written [[Title]] or [[Title|other words]], a search for the title. */
export function linkCitations(markdown: string): string {
  return changeOutsideCode(markdown, (prose) =>
    prose.replace(/\[\[([^[\]\n]{2,400})\]\]/g, (_, cited: string) => {
      // Titles have such a line too, but with room around it: "Acme | Kick-off".
      const [, title = cited, words = cited] = /^([^|]*[^\s|])\|([^\s|][^|]*)$/.exec(cited) ?? []
      return link(words, 'wikisearch', title)
    }),
  )
}

function link(text: string, kind: 'entity' | 'wikisearch', target: string): string {
  // Half of an emoji, as cut texts have it, can't be encoded, and a parenthesis would end the link.
  const encoded = encodeURIComponent(target.toWellFormed()).replace(/\(/g, '%28').replace(/\)/g, '%29')
  return `[${text}](#${kind}=${encoded})`
}
