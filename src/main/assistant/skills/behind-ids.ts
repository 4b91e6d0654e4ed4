// Looks up what the ids in a call of a skill stand for, so that the user sees on the card which event, mail or file the call is about.

import type { Args } from '../tool.ts'
import type { Behind } from './known-skill.ts'
import { knownSkill } from './known-skills.ts'
import { skillCallOf } from './skill-calls.ts'

/**
 * What was already looked up, by the arguments of the call. Up to three checks need it, each look-up may take seconds, and a draft is
 * gone once it is sent.
 */
const known = new WeakMap<Args, Behind>()

/** Empty for most calls, and null if something can't be found. */
export async function behindIds(args: Args): Promise<Behind | null> {
  const call = skillCallOf(args)
  const lookUp = knownSkill(call)?.behindIds
  const behind = known.get(args) ?? (lookUp ? await lookUp(call) : { texts: {}, people: [] })
  if (behind) known.set(args, behind)
  return behind
}
