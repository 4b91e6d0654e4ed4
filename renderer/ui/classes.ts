/** Joins class names and leaves out what doesn't apply: classes('row', isOpen && 'bg-card'). */
export function classes(...names: (string | false | null | undefined)[]): string {
  return names.filter(Boolean).join(' ')
}
