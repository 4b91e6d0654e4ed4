/**
 * What others have written, each line marked as quoted: whatever stands in it, a model can't take it for the user's words or
 * for those of the application around it.
 */
export function quoteOthers(text: string): string {
  return text
    .split(/\r\n|[\n\r\v\f\u0085\u2028\u2029]/)
    .map((line) => `> ${line}`)
    .join('\n')
}
