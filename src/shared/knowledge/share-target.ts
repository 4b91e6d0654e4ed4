import type { ShareRecord, ShareTarget } from '../contract/share.ts'

/** The key of a page or meeting among all that the user shares. Each can be shared only once. */
export function sourceKeyOf(target: ShareTarget): string {
  return target.kind === 'page' ? `page:${target.wiki}/${target.relPath}` : `meeting:${target.id}`
}

/** Whether the links of a share no longer work. Nobody has it then, even if it was never ended. */
export function hasExpired({ expiresAt }: Pick<ShareRecord, 'expiresAt'>): boolean {
  return Date.parse(expiresAt ?? '') <= Date.now()
}
