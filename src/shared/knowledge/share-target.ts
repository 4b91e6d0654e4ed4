import type { ShareTarget } from '../contract/share.ts'

/** The key of a page or meeting among all that the user shares. Each can be shared only once. */
export function sourceKeyOf(target: ShareTarget): string {
  return target.kind === 'page' ? `page:${target.wiki}/${target.relPath}` : `meeting:${target.id}`
}
