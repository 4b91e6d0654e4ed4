/** Markdown as a card shows it, for which its signs are escaped: without those of headings and bold words. Links stay in full. */
export function markdownOnCard(markdown: string): string {
  return markdown.replace(/^#{1,6} +/gm, '').replace(/\*\*(?=\S)([^*\n]+)\*\*/g, '$1')
}
