/*
 * Runs the functions that read or change titles, names and pages on the texts of
 * `testReadingTime`. Each entry puts the text where its functions have to search through it, often
 * in several places at once.
 */
import { testReadingTime } from '../../testing/hostile-texts.ts'
import { changeFront, withItems, withProperty } from './edit-front-matter.ts'
import { replaceName } from './name-spelling.ts'
import {
  displayName,
  mergePages,
  rebuildEntityPage,
  withAlias,
  withName,
} from './people-and-projects/entity-layout.ts'
import { sourcesOf, withoutParts } from './people-and-projects/written-parts.ts'
import { usableVocabTerm } from './vocabulary.ts'
import { slugify } from './wikis.ts'

/** Runs a change of a list. If the property isn't a list, the core refuses the change after reading it, which is fine here. */
function unlessNoList(change: () => string): string {
  try {
    return change()
  } catch (error) {
    // Any other error is thrown again, so that a change failing for another reason isn't taken for
    // a refused list.
    if (!/ are not a list\./.test(String(error))) throw error
    return ''
  }
}

// Some openings below, such as `tags: [`, start a list or a quote that the template itself never
// closes.
testReadingTime({
  'a title': slugify,
  'the names in a text': (text) => replaceName(text, 'a', 'b', ['x']),
  'a term': usableVocabTerm,
  'the page of a person': (text) => {
    const update = { name: text, kind: 'person', current: text, history: '', verifiedAt: new Date() }
    // The text stands both in the old page and in the update, so reading the old and writing the
    // new are both covered.
    const page = rebuildEntityPage(`${text}\n- 2026-01-01 — ${text}`, update)
    return [
      unlessNoList(() => withAlias(`---\naliases:\n ${text}\n---\n`, text)),
      mergePages(page, text),
      withName(page, 'Ann'),
    ]
  },
  'what a page tells from others': (text) => [
    sourcesOf(text),
    withoutParts(`${text}\n## Current\n${text}\n## History${text}`, [text]),
  ],
  'the name of a page': (text) => [displayName(`---\ntitle: ${text}\n---\n`), displayName(`# ${text}`)],
  'the properties of a page': (text) => [
    ...['tags:\n', 'tags:\n - ', 'tags: [', 'tags: ["', "tags: '", 'tags: '].map((opening) =>
      unlessNoList(() =>
        changeFront(`---\n${opening}${text}\n---\n`, (front) =>
          withProperty(withItems(front, 'tags', ['a']), 'tags', null),
        ),
      ),
    ),
  ],
})
