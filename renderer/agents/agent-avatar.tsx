import { AGENT_PROFILES, type AgentId } from '../../src/shared/agent-profiles.ts'
import { classes } from '../ui/classes.ts'

/** The round badge of a coding agent. The name of the agent has to stand beside it. */
export function AgentAvatar({
  id,
  size = 22,
  className,
}: {
  id: AgentId
  size?: number
  className?: string
}) {
  const { short, color } = AGENT_PROFILES[id]
  return (
    <span
      aria-hidden
      style={{
        width: size,
        height: size,
        fontSize: Math.max(9, Math.round(size * 0.42)),
        backgroundColor: color,
      }}
      className={classes(
        'inline-grid shrink-0 place-items-center rounded-full leading-none font-semibold text-white ring-1 ring-ink/15',
        className,
      )}
    >
      {short}
    </span>
  )
}
