import { getSemanticStatus } from './meaning/index-status.ts'

/**
 * Returns a sentence that tells a model why no pages were found: Ombrel is still reading them. This happens after an update that
 * changes how pages are searched, or when thousands of pages are new. Empty when pages can be searched.
 */
export function unreadPagesNote(): string {
  const { unreadPages = 0 } = getSemanticStatus()
  if (unreadPages === 0) return ''
  return `The user's knowledge pages can't be searched yet: Ombrel is still reading them (${unreadPages} left), which can take several minutes. If the answer may be there, say that instead of saying that there is nothing.`
}
