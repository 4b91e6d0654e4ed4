// Names that Ombrel itself gives to memories, as far as more than their writer has to know them.

/** What Ombrel can do: it stays right whatever the user deletes. */
export const AGENT_SKILLS = 'agent-skills'

/** A list that is written anew with each new address, and that the oldest leave. */
export const CONTACTS = 'contacts-from-chat'

/** So begin the names of rules that every summary follows. */
export const SUMMARY_STYLE_PREFIX = 'summary-style-'
