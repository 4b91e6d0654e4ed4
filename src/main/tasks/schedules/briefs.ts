import type { Schedule } from '../../../shared/contract/schedules.ts'

const BRIEF = /brief|preview|recap|digest|简报|早报|晨报|日报|预览|回顾|周报/i

/** Whether a task sums up for the user, again and again, what lies ahead or behind: it can tell more along with that. */
export function isBrief({ title, spec }: Pick<Schedule, 'title' | 'spec'>): boolean {
  return spec.kind !== 'once' && BRIEF.test(title)
}
