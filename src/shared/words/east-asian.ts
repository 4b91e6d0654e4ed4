// The characters of Chinese, Japanese and Korean, for classes of regular expressions such as `[${EAST_ASIAN}]`.

/** Chinese characters, which Japanese texts contain too. */
export const HAN = '\u3400-\u4dbf\u4e00-\u9fff'
export const KANA = '\u3040-\u30ff'
export const HANGUL = '\uac00-\ud7af'
export const EAST_ASIAN = KANA + HAN + HANGUL

export const CHINESE_CHARACTER = new RegExp(`[${HAN}]`)

const EACH_HAN = new RegExp(`[${HAN}]`, 'g')
const EACH_EAST_ASIAN = new RegExp(`[${EAST_ASIAN}]`, 'g')

export function countHan(text: string): number {
  return text.match(EACH_HAN)?.length ?? 0
}

export function countEastAsian(text: string): number {
  return text.match(EACH_EAST_ASIAN)?.length ?? 0
}
