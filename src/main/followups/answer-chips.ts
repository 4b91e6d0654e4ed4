// The chips below a note about open loops: one press answers for all of them, without a model.

interface Labels {
  one: string
  several: string
}

const CHIPS: { action: string; english: Labels; chinese: Labels }[] = [
  {
    action: 'loop_done',
    english: { one: 'Done', several: 'All handled' },
    chinese: { one: '完成了', several: '都处理了' },
  },
  {
    action: 'loop_later',
    english: { one: 'Tomorrow', several: 'Tomorrow' },
    chinese: { one: '明天再说', several: '明天再说' },
  },
  {
    action: 'loop_drop',
    english: { one: "Don't raise this", several: "Don't raise these" },
    chinese: { one: '别再提了', several: '这些别再提' },
  },
]

/**
 * The lines that become chips, for the loops of a note; none without loops.
 * @awaited
 */
export function feedbackChips(ids: string[], isChinese: boolean): string[] {
  if (ids.length === 0) return []
  return CHIPS.map(({ action, english, chinese }) => {
    const { one, several } = isChinese ? chinese : english
    return `>>> [${action}:${ids.join('.')}] ${ids.length === 1 ? one : several}`
  })
}
