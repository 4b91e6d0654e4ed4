// Reads summaries that are stored as one Markdown text, with lists such as the action items in sections of their own.

export interface SummarySections {
  summary?: string
  actionItems: string[]
  waitingOn: string[]
  followUps: string[]
}

export function parseSummarySections(markdown: string): SummarySections {
  const sections = new Map<string, string[]>()
  let lines: string[] = []
  for (const line of markdown.split('\n')) {
    const name = headingName(line)?.toLowerCase()
    if (name === undefined) {
      lines.push(line)
      continue
    }
    lines = sections.get(name) ?? []
    sections.set(name, lines)
  }

  const bullets = (...names: string[]) => names.flatMap((name) => bulletsIn(sections.get(name) ?? []))
  return {
    summary: sections.get('summary')?.join('\n').trim() || undefined,
    actionItems: bullets('action items'),
    waitingOn: bullets('waiting on', 'waiting-on', 'waiting on others'),
    followUps: bullets('follow-ups', 'follow ups'),
  }
}

function bulletsIn(lines: string[]): string[] {
  return lines
    .map((line) => line.trim())
    .filter((line) => /^[-*]/.test(line))
    .map((line) => line.slice(1).trim())
    .filter(Boolean)
}

/** Returns a summary without the sections that repeat the action items, which are shown from their own list. */
export function stripEmbeddedActionSections(markdown: string): string {
  if (!markdown.includes('#')) return markdown
  let isRepeated = false
  const kept = markdown.split('\n').filter((line) => {
    const name = headingName(line)
    if (name !== undefined) isRepeated = isDuplicatedActionHeading(name)
    return !isRepeated
  })
  return kept
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}

function isDuplicatedActionHeading(heading: string): boolean {
  const name = heading
    .toLowerCase()
    .replace(/[*_`]/g, '')
    .replace(/[:：(].*/, '')
    .trim()
  return name === 'actions' || /^(?:action item|follow[- ]?up|行动|待办|后续|跟进)/.test(name)
}

function headingName(line: string): string | undefined {
  return /^#{1,4}\s+(\S.*)$/.exec(line.trim())?.[1]
}
