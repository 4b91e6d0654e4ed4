/** Whether the link of a share or an invitation no longer works. One without an end always does. */
export function hasExpired(expiresAt: string | null | undefined): boolean {
  return Date.parse(expiresAt ?? '') <= Date.now()
}
