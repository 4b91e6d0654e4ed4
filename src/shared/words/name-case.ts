/**
 * Writes a name that is stored in lower case with capitals: "Ann Lee" for "ann lee". A name with a capital stays as it
 * is.
 */
export function nameCase(name: string): string {
  if (/\p{Lu}/u.test(name)) return name
  return name.replace(/\p{L}[\p{L}\p{M}\p{N}'’]*/gu, (word) => word[0]!.toUpperCase() + word.slice(1))
}
