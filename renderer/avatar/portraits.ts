// Reads from the seed of a portrait which head, skin and beard it gets. The seed is stored in the settings and contains positions in
// these tables, so their order must not change.

const OPEN_PEEPS_SKIN_TONES = ['ffdbb4', 'edb98a', 'd08b5b', 'ae5d29', '694d3d']

// biome-ignore format: a list of words reads best as a paragraph
const OPEN_PEEPS_F_HEADS = [
  'long', 'longBangs', 'longCurly', 'longAfro', 'medium1', 'medium2', 'medium3', 'mediumBangs', 'mediumBangs2',
  'mediumBangs3', 'mediumStraight', 'bangs', 'bangs2', 'bun', 'bun2', 'buns', 'bantuKnots', 'twists', 'twists2',
  'hijab', 'grayBun', 'grayMedium',
] as const

// biome-ignore format: a list of words reads best as a paragraph
const OPEN_PEEPS_M_HEADS = [
  'short1', 'short2', 'short3', 'short4', 'short5', 'flatTop', 'flatTopLong', 'pomp', 'shaved1', 'shaved2', 'shaved3',
  'mohawk', 'mohawk2', 'dreads1', 'dreads2', 'cornrows', 'cornrows2', 'afro', 'hatHip', 'hatBeanie', 'noHair1',
  'noHair2', 'noHair3', 'turban', 'grayShort',
] as const

export const SKIN_TONES = OPEN_PEEPS_SKIN_TONES.length
export const FEMALE_HEADS = OPEN_PEEPS_F_HEADS.length
export const MALE_HEADS = OPEN_PEEPS_M_HEADS.length

interface PortraitOptions {
  head?: ((typeof OPEN_PEEPS_F_HEADS)[number] | (typeof OPEN_PEEPS_M_HEADS)[number])[]
  skinColor?: string[]
  /** How likely a beard is, in percent. */
  facialHairProbability?: number
}

/** For seeds of earlier versions, which only stand for a woman or a man. The library chooses the rest. */
const WOMAN_OR_MAN: Record<string, PortraitOptions> = {
  'f-': {
    // biome-ignore format: a list of words reads best as a paragraph
    head: [
      'bangs', 'bangs2', 'bantuKnots', 'bun', 'bun2', 'buns', 'long', 'longAfro', 'longBangs', 'longCurly', 'medium1',
      'medium2', 'medium3', 'mediumBangs', 'mediumBangs2', 'mediumBangs3', 'mediumStraight', 'twists', 'twists2',
      'hijab',
    ],
    facialHairProbability: 0,
  },
  'm-': {
    // biome-ignore format: a list of words reads best as a paragraph
    head: [
      'short1', 'short2', 'short3', 'short4', 'short5', 'flatTop', 'flatTopLong', 'pomp', 'shaved1', 'shaved2',
      'shaved3', 'mohawk', 'mohawk2', 'dreads1', 'dreads2', 'cornrows', 'afro', 'hatHip', 'noHair1', 'noHair2',
      'turban', 'grayShort', 'grayMedium',
    ],
    facialHairProbability: 35,
  },
}

/** Reads a seed such as "mh-4-2-22": man, head 4, skin tone 2. The last number counts the faces; men with an odd one get a beard. */
function exactOptions(seed: string): PortraitOptions | undefined {
  const [, sex, head, tone, variant] = /^([fm])h-(\d+)-(\d+)-(\d+)$/.exec(seed) ?? []
  if (!sex) return
  const heads = sex === 'f' ? OPEN_PEEPS_F_HEADS : OPEN_PEEPS_M_HEADS
  return {
    head: [heads[Number(head) % heads.length]!],
    skinColor: [OPEN_PEEPS_SKIN_TONES[Number(tone) % OPEN_PEEPS_SKIN_TONES.length]!],
    facialHairProbability: sex === 'm' && Number(variant) % 2 === 1 ? 100 : 0,
  }
}

export function portraitOptions(seed: string): PortraitOptions {
  return exactOptions(seed) ?? WOMAN_OR_MAN[seed.slice(0, 2)] ?? {}
}
