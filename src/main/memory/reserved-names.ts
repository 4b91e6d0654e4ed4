// Names of memories that Ombrel writes by itself and that several modules treat in a special way.

/** The memory of what Ombrel can do. The user can delete it, but Ombrel may write it again. */
export const AGENT_SKILLS = 'agent-skills'

/**
 * The memory that lists email addresses from the chat. It is written again with each new address, and old ones drop
 * out.
 */
export const CONTACTS = 'contacts-from-chat'

/** The beginning of the names of memories that are rules for writing summaries. */
export const SUMMARY_STYLE_PREFIX = 'summary-style-'

/** Returns what a name is reserved for; null for a name that any memory can have. */
export function reservedFor(name: string): string | null {
  if (name.startsWith(SUMMARY_STYLE_PREFIX)) return SUMMARY_STYLE_PREFIX
  return [AGENT_SKILLS, CONTACTS].find((reserved) => reserved === name) ?? null
}
