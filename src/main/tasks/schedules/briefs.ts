import type { Schedule } from '../../../shared/contract/bot-schedules.ts'

const BRIEF = /brief|preview|recap|digest|简报|早报|晨报|日报|预览|回顾|周报/i

/**
 * Whether a task regularly gives the user a summary, such as a morning brief. Other news can be added to such a
 * summary.
 */
export function isBrief({ title, spec }: Pick<Schedule, 'title' | 'spec'>): boolean {
  return spec.kind !== 'once' && BRIEF.test(title)
}
