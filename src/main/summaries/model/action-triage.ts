// Separates tasks from statuses. Models like to list statuses such as "Sign-off still pending" among the action items,
// but nobody can tick those off.

const STATUS = [
  /^(?:no|not|nothing|none|still|there(?:'s|’s| is| are| was| were)|unclear|unresolved|pending|tbd|outstanding|unknown|open question)\b/i,
  /\b(?:still pending|was dropped|(?:is|are) pending)\b/i,
  /\bnot yet (?:set|decided|done|scheduled|agreed)\b/i,
  /\bremains? (?:open|unclear|unresolved)\b/i,
  /\bno (?:date|owner|decision|revisit date|timeline) (?:was )?(?:set|agreed|given)\b/i,
  /^(?:尚未|还没|还未|没有|暂无|待定|未定|仍未|仍然|目前|现状|暂时没|不清楚|不确定)/,
]

function isStatusNotTask(title: string): boolean {
  return STATUS.some((pattern) => pattern.test(title.trim()))
}

export function triageActionItems(titles: string[]): { tasks: string[]; moved: string[] } {
  return {
    tasks: titles.filter((title) => !isStatusNotTask(title)),
    moved: titles.filter(isStatusNotTask),
  }
}
