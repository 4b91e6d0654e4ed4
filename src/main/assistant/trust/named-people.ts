// The last protection against a misled model: a call that reaches somebody whom the user has not named in their own
// words, by name or by address, has to wait until the user has seen it. In doubt it waits too.

import { mentionsName } from '../../../shared/words/mentions.ts'
import { getIdentity } from '../../service/local-service.ts'
import { writingToolNamed } from '../tools/tools.ts'
import type { ToolCall, Turn } from '../turn.ts'
import { asksToSend, pointsBack } from './asks-to-send.ts'
import { callsByName, isPersonMeant, knownNames, mayBeMeant } from './known-contacts.ts'
import { isTap, requestIn } from './own-words.ts'
import { addressesIn } from './recipients.ts'

/** "nobody" means nobody but the user, "named" only people whom the user wants to reach, and "others" anybody else. */
type Reaches = 'nobody' | 'named' | 'others'

export async function whomItReaches({ name, args }: ToolCall, turn: Turn): Promise<Reaches> {
  const { reaches = () => 'unknown' } = writingToolNamed(name) ?? {}
  if (reaches === 'nobody') return 'nobody'
  const reach = await reaches(args)
  if (reach === 'unknown') return 'others'
  const order = Array.isArray(reach) ? '' : reach.order
  const recipients = Array.isArray(reach) ? reach : addressesIn(order)
  if (recipients.length === 0 && !order) return 'nobody'

  const names = await knownNames()
  const own = [...names.own, (await getIdentity()).email?.toLowerCase()]
  const people = recipients.filter((name) => !own.includes(name))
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
  // After "send it" or a tapped chip, such as "Send it to Ben", the user must have named the person in an earlier
  // message.
  const naming = isTap(turn) || pointsBack(turn) ? said : requestIn(turn)
  const isWanted = (asksToSend(turn) || pointsBack(turn)) && areNamedIn(naming)
  return isWanted ? 'named' : 'others'
}
