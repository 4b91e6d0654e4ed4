// The title and text of the Knowledge page for a clip from the phone.

import type { PhoneItem } from './phone-item.ts'

export function clipTitle({ title }: Pick<PhoneItem, 'title'>, content: string): string {
  return title || /^# (.*)/m.exec(content)?.[1]?.trim() || 'Saved from iPhone'
}

/** Returns the text of the page: its title, where the clip comes from, and then its content. */
export function clipPageText(clip: Omit<PhoneItem, 'kind'>, content: string): string {
  const { title, url, source, day } = clip
  const [, ownHeading, body = ''] = /^(# .*)?([\s\S]*)$/.exec(content.trim())!
  const origin = url || source
  return [
    ownHeading ?? `# ${title}`,
    origin && !/^Source: /m.test(body) && `Source: ${origin}`,
    `_Shared to Ombrel from ${source || 'your iPhone'} on ${day}._`,
    body.trim(),
  ]
    .filter(Boolean)
    .join('\n\n')
}
