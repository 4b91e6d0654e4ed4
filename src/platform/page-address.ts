import type { WindowOptions } from './desktop.ts'

/** Where a window finds its page; the end of the address tells the page what it can't wait to ask. */
export function addressIn(page: string, { route, query }: Pick<WindowOptions, 'route' | 'query'>): string {
  return `${page}${query ? `?${query}` : ''}${route && `#${route}`}`
}
