/** "1 meeting", "2 meetings"; `many` is for plurals that take more than an "s". */
export function counted(count: number, one: string, many = `${one}s`): string {
  return `${count} ${count === 1 ? one : many}`
}
