import { bottts, lorelei, notionists, openPeeps, pixelArt } from '@dicebear/collection/async'
import { createAvatar, type Style } from '@dicebear/core'
import { portraitOptions } from './portraits.ts'

/** Functions that load a style when it is needed, since each has up to 120 KB of drawings. */
const AVATAR_STYLES = new Map<string, () => Promise<unknown>>(
  Object.entries({ bottts, lorelei, notionists, openPeeps, pixelArt }),
)

/** Returns a picture as a data URI. The same style and seed always give the same picture. */
export async function generatedAvatarUri(style: string, seed: string, size = 64): Promise<string> {
  const load = AVATAR_STYLES.get(style) ?? lorelei
  const options = style === 'openPeeps' ? portraitOptions(seed) : {}
  return createAvatar((await load()) as Style<object>, { seed, size, ...options }).toDataUri()
}
