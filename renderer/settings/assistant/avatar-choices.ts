// The faces that the user can choose, by tabs. The settings store a face as "dicebear:<style>:<seed>" or "asset:animal:<name>".

import { ANIMAL_AVATARS } from '../../avatar/animals.ts'
import { FEMALE_HEADS, MALE_HEADS, SKIN_TONES } from '../../avatar/portraits.ts'

export const TABS = ['female', 'male', 'sketch', 'animal', 'robot', 'pixel'] as const
export type Tab = (typeof TABS)[number]

const GENERATED = 48

const CHOICES: Record<Tab, string[]> = {
  female: portraits('fh', FEMALE_HEADS),
  male: portraits('mh', MALE_HEADS),
  sketch: generated('notionists'),
  animal: [...ANIMAL_AVATARS.keys()].sort().map((name) => `asset:animal:${name}`),
  robot: generated('bottts'),
  pixel: generated('pixelArt'),
}

function portraits(sex: string, heads: number): string[] {
  return Array.from({ length: heads * SKIN_TONES }, (_, index) => {
    const head = Math.floor(index / SKIN_TONES)
    return `dicebear:openPeeps:${sex}-${head}-${index % SKIN_TONES}-${index}`
  })
}

function generated(style: string): string[] {
  return Array.from({ length: GENERATED }, (_, index) => `dicebear:${style}:gallery-${index}`)
}

/** Returns the tab with this face; undefined for the user's own picture and for the default face. */
export function tabOf(avatar: string): Tab | undefined {
  return TABS.find((tab) => CHOICES[tab].includes(avatar))
}

/** Returns the faces of a tab. If the chosen face belongs to no tab, like the default one, it comes first among the women. */
export function facesOf(tab: Tab, avatar: string): string[] {
  const isWithoutTab = avatar.startsWith('dicebear:') && !tabOf(avatar)
  return tab === 'female' && isWithoutTab ? [avatar, ...CHOICES[tab]] : CHOICES[tab]
}
