// The last defence, whatever has led to a call: nothing reaches anybody whom the user has not named in their own words, by name
// or by address, before the user has seen it. In doubt it waits.

import { mentionsName } from '../../../shared/text.ts'
import { getIdentity } from '../../service/local-service.ts'
import { writingToolNamed } from '../tools/tools.ts'
import type { ToolCall, Turn } from '../turn.ts'
import { addressesIn } from './addressees.ts'
import { asksToSend, pointsBack } from './asks-to-send.ts'
import { callsByName, isPersonMeant, knownNames, mayBeMeant } from './known-contacts.ts'
import { isTap, wishIn } from './own-words.ts'

/** Whom a call reaches: nobody but the user, those whom the user wants it to reach, or others. */
type Reaches = 'nobody' | 'named' | 'others'

export async function whomItReaches({ name, args }: ToolCall, turn: Turn): Promise<Reaches> {
  const { reaches = () => 'unknown' } = writingToolNamed(name) ?? {}
  if (reaches === 'nobody') return 'nobody'
  const reach = await reaches(args)
  if (reach === 'unknown') return 'others'
  const order = Array.isArray(reach) ? '' : reach.order
  const addressees = Array.isArray(reach) ? reach : addressesIn(order)
  if (addressees.length === 0 && !order) return 'nobody'

  const names = await knownNames()
  const own = [...names.own, (await getIdentity()).email?.toLowerCase()]
  const people = addressees.filter((name) => !own.includes(name))
  const areNamedIn = (said: string) => people.every((name) => isNamed(name, said.toLowerCase()))
  const isNamed = (name: string, said: string) =>
    name.includes('@') && name.includes('.')
      ? addressesIn(said).includes(name) || callsByName(said, name, names)
      : mentionsName(said, name.replace(/^[<@#!]+|>$/g, '')) || isPersonMeant(said, name, names)

  const said = turn.said.join('\n')
  if (order) {
    const meant = mayBeMeant(said, names)
    const isOwn = areNamedIn(said) && mayBeMeant(order, names).every((address) => meant.includes(address))
    return isOwn ? 'nobody' : 'others'
  }
  if (people.length === 0) return 'nobody'
  // Of a chip, "Send it to Ben", only the deed counts: whom it may reach, the user has said before.
  const naming = isTap(turn) || pointsBack(turn) ? said : wishIn(turn)
  const isWanted = (asksToSend(turn) || pointsBack(turn)) && areNamedIn(naming)
  return isWanted ? 'named' : 'others'
}
