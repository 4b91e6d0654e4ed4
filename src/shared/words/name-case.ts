/** People and projects are often filed in small letters: "ann lee" gives "Ann Lee". A name with a capital stays. */
export function nameCase(name: string): string {
  if (/\p{Lu}/u.test(name)) return name
  return name.replace(/\p{L}[\p{L}\p{M}\p{N}'’]*/gu, (word) => word[0]!.toUpperCase() + word.slice(1))
}
