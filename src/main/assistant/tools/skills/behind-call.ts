// What a call means by the ids in it, which say nothing to the user.

import type { Args } from '../tool.ts'
import { type EventBehind, eventIn } from './events.ts'
import { knownSkill } from './known-skills.ts'
import { skillCallOf } from './skill-calls.ts'

/** By the arguments of the call: the write gate asks up to three times about one, and a look-up may take seconds. */
const foundBehind = new WeakMap<Args, EventBehind>()

/** The event that a call moves or cancels; null when it can't be found, and for every other call. */
export async function eventBehind(args: Args): Promise<EventBehind | null> {
  const known = foundBehind.get(args)
  if (known) return known
  const call = skillCallOf(args)
  const found = await knownSkill(call)?.findEvent?.(call)?.()
  if (!found) return null
  const event = eventIn(found)
  foundBehind.set(args, event)
  return event
}

/** What the card says besides the arguments: nothing for most calls, and null when it can't be found out. */
export async function behindCall(args: Args): Promise<Record<string, string> | null> {
  const call = skillCallOf(args)
  const skill = knownSkill(call)
  if (!skill?.findEvent?.(call)) return skill?.behind ? skill.behind(call) : {}
  const event = await eventBehind(args)
  return event && { event: event.title, 'on now': event.when, guests: event.guests.join(', ') }
}
