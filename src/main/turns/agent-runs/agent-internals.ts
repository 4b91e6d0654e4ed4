/** What a line contains that speaks of the agent's own surroundings, and not of the user's matter. */
const INTERNALS = [
  '/users/',
  '/.ombrel',
  'settings.local.json',
  'permission-blocked',
  'is permission',
  'allow write access',
  'from a session that can show the permission',
]

/** Removes the lines of an agent's output that mean nothing to the user. */
export function scrubAgentInternals(output: string): string {
  const isForUser = (line: string) => {
    const plain = line.toLowerCase()
    return !INTERNALS.some((words) => plain.includes(words))
  }
  return output
    .split('\n')
    .filter(isForUser)
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
}
