import type { AgentCondition } from '../../src/shared/agent-profiles.ts'
import { classes } from '../ui/classes.ts'

/** The text beside the dot has to say the state too. */
export function StateDot({ state }: Pick<AgentCondition, 'state'>) {
  const color = state === 'ready' ? 'bg-success' : state === 'quota' ? 'bg-accent' : 'bg-ink/25'
  return <span aria-hidden className={classes('size-1.5 shrink-0 rounded-full', color)} />
}
