// Asks for a section by person in meetings with three or more people, where readers want to know what each of them said
// and promised.

import { speakersIn } from './model-transcript.ts'

const MIN_PEOPLE = 3

const GENERIC_SPEAKERS = ['you', 'others', 'speaker', 'room', 'mic', 'system', 'me', '我']

/** Returns the part of the prompt that asks for this section; empty for a conversation of two. */
export function groupBlock(transcript: string, participants: string[]): string {
  const people = identifiedPeople(transcript, participants)
  if (people < MIN_PEOPLE) return ''
  return `\n\nGROUP MEETING (${people} identifiable participants): add a "## By person" section right after "## Key Discussion Points" and before "## Decisions".
- One top-level bullet for each participant who said something substantive, headed by the name exactly as the transcript headers or ATTENDEES spell it; the user under the name given in THE USER, without that block as "你" or "You".
- Under each, one or two sub-bullets, each with its anchor: next steps first (what they said they will do next, with the date when stated), then their position on the main topics and what they asked for or pushed back on.
- Attribute only by the headers. A person whose lines are not separated in the transcript gets no bullet; never guess who spoke.
- Decisions name who agreed and who dissented. Every commitment of another person also goes into "waiting_on" under that person's name.
- The length budget includes this section.`
}

function identifiedPeople(transcript: string, participants: string[]): number {
  const speakers = speakersIn(transcript)
  const heard = countNames(speakers) + (speakers.includes('You') ? 1 : 0)
  return Math.max(heard, countNames(participants))
}

function countNames(people: string[]): number {
  const names = new Set(people.map((name) => name.trim().toLowerCase()))
  for (const generic of ['', ...GENERIC_SPEAKERS]) names.delete(generic)
  return names.size
}
