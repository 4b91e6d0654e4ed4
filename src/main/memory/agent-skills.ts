// Keeps the memory that says what the user's coding agents can do. If the user deletes it, it only comes back when there is
// something new to say.

import { onlyText } from '../../shared/untrusted.ts'
import { detectAgents } from '../agents/find-agents.ts'
import { claudeUsage } from '../agents/skills/claude-usage.ts'
import { keepActive, scanAgentCapabilities } from '../agents/skills/scan-skills.ts'
import { dataPath } from '../foundation/data-folder.ts'
import { stateFile } from '../foundation/state-file.ts'
import { agentSkillsDoc } from './agent-skills-text.ts'
import { deleteMemory, saveMemory } from './change-memories.ts'
import { isAsLeftBy, readMemory } from './memories.ts'
import { AGENT_SKILLS } from './reserved-names.ts'

/** The text that was written last; null after it was removed because there was nothing left to say. */
const written = stateFile<{ body: string | null }>(
  () => dataPath('bot', 'agent-skills.json'),
  ({ body }) => ({ body: onlyText(body) ?? null }),
)

/** Looks at what the agents can do now, and writes that down if it has changed. */
export async function refreshAgentSkillMemories(): Promise<void> {
  const present = (await detectAgents()).filter(({ found }) => found).map(({ id }) => id)
  const usage = present.includes('claude') ? await claudeUsage() : { skill: new Map(), mcp: new Map() }
  const doc = agentSkillsDoc(keepActive(await scanAgentCapabilities(present), usage))
  const known = readMemory(AGENT_SKILLS)
  const { body: before } = written.read()
  // A text that the user has corrected stays.
  if (known && known.body !== before && !isAsLeftBy(['gardener'], known)) return
  if (!doc) {
    if (known) await deleteMemory(AGENT_SKILLS, 'gardener')
    if (before !== null) written.write({ body: null })
    return
  }
  const isDeletedByUser = !known && before === doc.body
  if (isDeletedByUser || known?.body === doc.body) return
  await saveMemory({
    name: AGENT_SKILLS,
    ...doc,
    type: 'fact',
    topic: 'ombrel',
    source: 'agents',
    status: null,
    by: 'gardener',
  })
  written.write({ body: doc.body })
}

/** Empty if the agents can do nothing special, or if the user has deleted the memory. */
export function agentSkillsBody(): string {
  return readMemory(AGENT_SKILLS)?.body ?? ''
}
