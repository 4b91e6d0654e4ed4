/*
 * Turns the type of a meeting into extra instructions for the model, or into an empty string.
 * `meetingTypeBlock` looks the type up in one table and adds the same sentence about section order
 * to whatever rule it finds. `summaryPrompt` puts the result first in the tail. The headings named
 * here are those of the protocol, so a heading renamed there has to change here too.
 */
import type { MeetingType } from '../../../shared/contract/recording.ts'

// What the summary of each type of meeting needs in addition. A general meeting needs nothing.
const RULES: Partial<Record<MeetingType, string>> = {
  one_on_one:
    '1:1. Add a "## Their world" section: what the other person is dealing with, their mood, and what they ask for. Make every personal commitment explicit in "action_items".',
  interview:
    'interview. The key discussion points carry the evidence about the candidate: each skill they showed, with the question that brought it out. Add a "## Concerns" section. Under "## Decisions", give a one-line hire signal only when the interviewers stated one.',
  sales:
    'sales. Put the weight on a "## Needs & pain points" section and a "## Objections" section. Budget, timeline and who decides belong among the key discussion points. Next-step commitments name their owners.',
  standup:
    'standup. Keep it terse: under "## By person" one line for each person (done, doing, blocked), and every blocker among the open questions. Short minutes are right here; the self-check\'s push for more does not apply.',
  memo: 'voice note. This is no meeting but a note that the user recorded alone: every line is the user, whatever its header says ("Room", "mic", "Speaker"). Write neutral, objective notes. Never use the first person (no I, me, my, we, 我, 我们), and never say "the speaker" or "the user": state each point directly, where natural without a subject. Key discussion points are the ideas worked through, decisions are what was settled, open questions are what was left open, and "action_items" is everything the note says will be done, all of it the user\'s. There are no attendees.',
}

/**
 * Begins with a space because it is joined directly to the last sentence of a rule.
 */
const ORDER =
  ' "## Key Discussion Points" is always the first section; a section added for the meeting type goes right after it, before "## Decisions".'

/** Returns the part of the prompt for this type; empty for a general meeting and for an unknown type. */
export function meetingTypeBlock(type = ''): string {
  // The map holds only the table's own keys. With `RULES[type]`, a type such as "constructor"
  // would find an inherited function instead of nothing.
  const rules = new Map(Object.entries(RULES)).get(type)
  // The empty line at the start is needed because `summaryPrompt` joins its parts without a
  // separator.
  return rules ? `\n\nMEETING TYPE: ${rules}${ORDER}` : ''
}
