// Turns names into a simple form of how they sound. Speech recognition can spell the same name in several ways, so two
// names that sound alike may belong to one person.

const SAME_SOUND: [spelling: RegExp, sound: string][] = [
  [/ph/g, 'f'],
  [/th/g, 't'],
  [/ch(?=r)|ck|c(?![ehiy])/g, 'k'],
  // The "h" is silent in "John" and "Sarah". In "Josh" and "Zhang" it changes the letter before it, so it stays.
  [/(?<![csz])h(?![aeiou])/g, ''],
  [/(?<=.)y/g, 'i'],
  [/([a-z])\1+/g, '$1'],
]

/** Returns the sound of each part of a name. */
export function soundsOf(name: string): string[] {
  return partsOf(name).map((part) => {
    const plain = part.normalize('NFD').replace(/[\u0300-\u036f]/g, '')
    const sound = SAME_SOUND.reduce((text, [spelling, letter]) => text.replace(spelling, letter), plain)
    return sound.replace(/\p{Script=Han}/gu, syllableOf)
  })
}

export function partsOf(name: string): string[] {
  return name
    .toLowerCase()
    .split(/[\s._'’-]+/)
    .filter((part) => part)
}

/**
 * Sorts Chinese characters by sound. Created for the first Chinese name, since it takes longer than loading the whole
 * core.
 */
let bySound: Intl.Collator | undefined
/**
 * The first character of each syllable of Mandarin, in the order of `bySound`. Tones are left out, since they are often
 * misheard.
 */
const SYLLABLES = [
  ...'吖哎安肮凹丷紦扳邦勹卑奔獖屄边灬憋汃氞癶峬嚓偲参仓撡艹嵾曽叉芆辿伥蟐车抻阷吃充抽出歘揣巛刅吹旾逴呲匆',
  ...'凑粗汆崔乼搓咑呆丹当刀嘚扥灯氐嗲敁刁爹丁丟东吺厾耑垖吨多妸诶奀鞥儿发帆匚飞分丰覅紑夫旮侅甘冈皋戈给根',
  ...'刯工勾估瓜乖关光欟丨呙哈咍佄夯茠诃黒拫亨噷齁乎花怀欢巟灰昏吙丌加戋橺艽鵤巾坕燝丩凥爠噘军咔开刊忼尻匼',
  ...'剋肎劥空抠扝夸蒯宽匡亏鑎尡垃来兰啷唥仂勒崚哩俩奁良煷毟拎伶瀮囖瞜噜驴娈掠擽啰呣妈埋嫚牤猫嚒嚜椚擝咪宀',
  ...'喵乜民名谬摸哞毪拏腉囡囔孬疒娞恁能嗯妮拈娘鸟捏囜宁妞农羺譳女奻疟黁喔讴妑拍眅乓抛呸喷匉丕囨剽氕姘乒钋',
  ...'剖仆巬掐千呛悄苆亲靑卭丘区迲炔夋呥穣娆惹人扔日戎厹邚挼婑瞤捼仨虄三橵掻閪森僧杀繌山伤弰奢谁升尸収书刷',
  ...'衰闩双脽吮说厶忪凁苏狻夊孙唆他囼粏賧夲忑熥剔天旫螩厅囲偷綉湍推吞畽屲歪弯尢危煀呚挝乌錻呷仙乡灱恷心星',
  ...'裄休吁吅削坃丫恹央羪鑰一囙应哟佣优蒏囦曰晕繧災兂匨傮则伬怎譛扎夈枬张佋蜇贞凧之徔州朱抓跩专妆隹宒拙乲',
  ...'宗邹租钻厜穝嘬',
]

/** Returns the same character for all characters with the same sound. */
function syllableOf(character: string): string {
  bySound ??= new Intl.Collator('zh-u-co-pinyin')
  const { compare } = bySound
  return SYLLABLES.findLast((first) => compare(first, character) <= 0) ?? character
}
