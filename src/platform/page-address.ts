import type { WindowOptions } from './desktop.ts'

/** The address of a window's page. Its end tells the page which screen to show, so that it needn't ask the core first. */
export function addressIn(page: string, { route, query }: Pick<WindowOptions, 'route' | 'query'>): string {
  return `${page}${query ? `?${query}` : ''}${route && `#${route}`}`
}
