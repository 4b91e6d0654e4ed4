/**
 * Fills up with a leading zero: 7 gives "07", while 123 stays "123".
 */
export function pad2(value: number): string {
  return String(value).padStart(2, '0')
}
