import type { PaletteResult } from '../../src/shared/contract/palette.ts'
import { spaceName } from '../../src/shared/knowledge/page-place.ts'
import { pageKind } from '../knowledge/page-kinds.ts'
import { snippetText } from '../markdown/snippet-text.ts'
import { useLanguage } from '../ui/language.ts'

/** The line below the title of a page that the palette has found: where the page is, what it is, and the text that was found. */
export function PageCaption({ page }: { page: PaletteResult }) {
  const language = useLanguage()
  return `${spaceName(page.wiki, language)} · ${pageKind(page, language).label} — ${snippetText(page.snippet)}`
}
