import type { ShareTarget } from '../contract/sharing.ts'

/** What a page or meeting is called where it is shared: there is one share for each. */
export function sourceKeyOf(target: ShareTarget): string {
  return target.kind === 'page' ? `page:${target.wiki}/${target.relPath}` : `meeting:${target.id}`
}
