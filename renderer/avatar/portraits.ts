// Which head, skin and beard a portrait gets. Seeds point into these tables by position, so their order is part of the
// stored value and must not change.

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
  /** Percent. */
  facialHairProbability?: number
}

/** For seeds that only say woman or man and leave the rest to the generator. */
const OPEN_PEEPS_PRESETS: Record<string, PortraitOptions> = {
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

/** A seed such as "mh-4-2-22" names one head and one skin tone; every other man has a beard. */
function coveragePreset(seed: string): PortraitOptions | undefined {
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
  return coveragePreset(seed) ?? OPEN_PEEPS_PRESETS[seed.slice(0, 2)] ?? {}
}
