import type { ShareTarget } from '../contract/share.ts'

/** The key of a page or meeting among all that the user shares. Each can be shared only once. */
export function sourceKeyOf(target: ShareTarget): string {
  return target.kind === 'page' ? `page:${target.wiki}/${target.relPath}` : `meeting:${target.id}`
}

/** Returns null for a page or meeting that was deleted. */
export function targetOf(sourceKey: string): ShareTarget | null {
  const [, id] = /^meeting:(.+)/s.exec(sourceKey) ?? []
  if (id) return { kind: 'meeting', id }
  const [, wiki, relPath] = /^page:([^/]+)\/(.+)/s.exec(sourceKey) ?? []
  return wiki && relPath ? { kind: 'page', wiki, relPath } : null
}
