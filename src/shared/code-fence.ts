/** Returns a fence that is longer than any in the text. Otherwise the text could close it, and its rest would look like what stands around it. */
export function fenceFor(text: string): string {
  const longest = Math.max(2, ...(text.match(/`{3,}/g) ?? []).map(({ length }) => length))
  return '`'.repeat(longest + 1)
}
