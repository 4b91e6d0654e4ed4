/**
 * Writes sizes in units of 1024; even 0 bytes become "1 KB".
 */
const KB = 1024
const MB = KB * KB

/** "1.5 MB", "12 KB". */
export function fileSize(bytes: number): string {
  return bytes > MB ? `${(bytes / MB).toFixed(1)} MB` : `${Math.max(1, Math.round(bytes / KB))} KB`
}
