/** The usual characters for the radicals from U+2E80 on, in their order. Unicode's own normal forms leave these radicals as they are. */
const USUAL = [
  ...'⺀厂乛乚乙亻冂𠘨刀刂卜㔾小小兀尣尢𡯂巳幺彑彐忄心扌攵⺚旡日月歺母民氵氺灬爫爫丬牛犭王𤴔目示礻𥫗糹纟罓罒㓁冗𦉫羊𦍌𦍋耂',
  ...'肀聿肉𦥑艹艹艹虎衤覀西见角𧢲讠贝𧾷车辶辶辶邑钅長镸长门𨸏阝雨青韦页风飞食𩙿飠饣𩠐马骨鬼鱼鸟卤麦黄黾斉齐歯齿竜龙龜亀龟',
]

/**
 * PDFs often contain ⽉ or ⻓ (radicals) in place of 月 and 长. They look alike, but a search for one doesn't find the other.
 */
export function withoutRadicals(text: string): string {
  return text.replace(
    /[\u2e80-\u2fdf]/g,
    (sign) => USUAL[sign.charCodeAt(0) - 0x2e80] ?? sign.normalize('NFKC'),
  )
}
