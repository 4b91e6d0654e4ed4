// Looks up what the ids in a call of a skill stand for, so that the user sees on the card which event, mail or file the
// call is about.

import type { Args } from '../tool.ts'
import { type EventOfCall, eventIn } from './events.ts'
import { knownSkill } from './known-skills.ts'
import { skillCallOf } from './skill-calls.ts'

/**
 * Events that were already looked up, by the arguments of the call. Up to three checks need one, and each look-up may
 * take seconds.
 */
const foundEvents = new WeakMap<Args, EventOfCall>()

/** The event that a call changes or cancels. Null if it can't be found, and for all other calls. */
export async function eventOfCall(args: Args): Promise<EventOfCall | null> {
  const known = foundEvents.get(args)
  if (known) return known
  const call = skillCallOf(args)
  const found = await knownSkill(call)?.findEvent?.(call)?.()
  if (!found) return null
  const event = eventIn(found)
  foundEvents.set(args, event)
  return event
}

/** The same for everything else. A draft can't be looked up any more once it is sent. */
const explained = new WeakMap<Args, Record<string, string>>()

/** Returns labelled texts for the card. They are empty for most calls, and null if an id can't be looked up. */
export async function explainIds(args: Args): Promise<Record<string, string> | null> {
  const call = skillCallOf(args)
  const skill = knownSkill(call)
  if (!skill?.findEvent?.(call)) {
    const texts = explained.get(args) ?? (skill?.explainIds ? await skill.explainIds(call) : {})
    if (texts) explained.set(args, texts)
    return texts
  }
  const event = await eventOfCall(args)
  if (!event) return null
  const { title, when, isSeries, guests } = event
  return { event: title, [isSeries ? 'every date from' : 'on now']: when, guests: guests.join(', ') }
}
