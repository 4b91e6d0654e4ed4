import { type AgentEvent, type AgentStep, parseClaudeStreamLine } from './agent-output.ts'

const CHANGES = new Set(['Edit', 'MultiEdit', 'Write', 'NotebookEdit'])

/**
 * Returns a function that reads one event of Claude Code after the other. A change of a file is only reported once it is made, and so is
 * a command that the agent may not run: otherwise the user would read of an edit in a folder that is read-only.
 */
export function claudeEvents(mayRunCommands: boolean): (line: string) => AgentEvent | null {
  const begun = new Map<string, AgentStep>()
  const isChange = ({ tool }: AgentStep) => CHANGES.has(tool)
  const mayBeRefused = (step: AgentStep) => isChange(step) || (step.tool === 'Bash' && !mayRunCommands)
  let hasChanged = false
  return (line) => {
    const event = parseClaudeStreamLine(line)
    if (event?.kind === 'steps') {
      for (const step of event.steps) if (step.id && mayBeRefused(step)) begun.set(step.id, step)
      return { kind: 'steps', steps: event.steps.filter(({ id }) => !id || !begun.has(id)) }
    }
    if (event?.kind === 'result') {
      const madeNoChange = !hasChanged && [...begun.values()].some(isChange)
      return madeNoChange ? { kind: 'result', result: { ...event.result, madeNoChange } } : event
    }
    if (event?.kind !== 'succeeded') return event
    const steps = event.ids.flatMap((id) => begun.get(id) ?? [])
    for (const id of event.ids) begun.delete(id)
    hasChanged ||= steps.some(isChange)
    return { kind: 'steps', steps }
  }
}
