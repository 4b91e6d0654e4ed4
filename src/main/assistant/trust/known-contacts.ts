// Which address belongs to which name, as far as the user has said so. An invitation or a mail may put any address beside a
// name, so nothing is taken from them.

import { isUsersOwnSource } from '../../../shared/memory-source.ts'
import { inOneLine, mentionsName, namedIn } from '../../../shared/text.ts'
import { listEntities } from '../../knowledge/entities.ts'
import { listMeetings } from '../../meetings/meeting-store.ts'
import { readHabits } from '../../memory/learning/habits-ledger.ts'
import { loadMemories } from '../../memory/memories.ts'
import { addressesIn } from './addressees.ts'

interface Names {
  /** By address. */
  known: Map<string, Set<string>>
  /** Whom the user knows by their whole names, since two may share a part of it. */
  people: string[]
  /** The user's own addresses. */
  own: string[]
}

export async function knownNames(): Promise<Names> {
  const typed = Object.keys(readHabits().contacts)
  const known = new Map(typed.map((address) => [address, new Set(namesInAddress(address))]))
  const own: string[] = []
  for (const { type, source, status, people = [], body } of await loadMemories()) {
    for (const line of body.split('\n')) {
      const named = people.length === 1 ? people : people.filter((name) => mentionsName(line, name))
      for (const address of addressesIn(line)) {
        // What nobody has confirmed may pair a name only with an address that the user has typed.
        const isUsers = typed.includes(address) || (isUsersOwnSource(source) && !status)
        if (isUsers && type === 'user' && people.length === 0) own.push(address)
        if (!isUsers || named.length !== 1) continue
        const names = known.get(address) ?? new Set(namesInAddress(address))
        known.set(address, new Set([...names, ...formsOf(named[0]!)]))
      }
    }
  }
  return { known, own, people: await wholeNames() }
}

const MEETINGS = 60

async function wholeNames(): Promise<string[]> {
  const [entities, meetings] = await Promise.all([
    listEntities().catch(() => []),
    listMeetings(MEETINGS).catch(() => []),
  ])
  const pages = entities.filter(({ kind }) => kind === 'person').map(({ name }) => name)
  const names = [...pages, ...meetings.flatMap(({ participants }) => participants)]
  return [...new Set(names.map((name) => inOneLine(name).toLowerCase()))].filter((name) => name.includes(' '))
}

/** Such addresses belong to nobody who is called so. */
const NO_NAME = new Set('mail email post send info office hello contact me my team all'.split(' '))

/** "ben.miller@acme.example" is Ben, Miller or Ben Miller. */
function namesInAddress(address: string): string[] {
  const words = address.split('@', 1)[0]!.split(/[^\p{L}]+/u)
  return words.filter((word) => word.length > 1 && !NO_NAME.has(word))
}

function formsOf(name: string): string[] {
  const whole = name.trim().toLowerCase()
  return [whole, ...whole.split(/\s+/)].filter((word) => word.length > 1)
}

/** Whether a text calls exactly the person of this address by name. */
export function callsByName(text: string, address: string, { known, people }: Names): boolean {
  return [...(known.get(address) ?? [])].some((name) => {
    if (!mentionsName(text, name)) return false
    const holders = [...known.values()].filter((names) => names.has(name)).length
    const namesakes = people.filter((person) => formsOf(person).includes(name)).length
    return holders === 1 && namesakes < 2
  })
}

/** Whether a text calls somebody "Ben" who is "Ben Miller" in a call, and the only Ben that the user knows. */
export function isPersonMeant(text: string, person: string, { people }: Names): boolean {
  const isNamed = namedIn(text)
  const meant = people.filter((name) => formsOf(name).some(isNamed))
  return meant.length === 1 && meant[0] === person.toLowerCase()
}

/** All whom a text may mean, by their addresses. */
export function mayBeMeant(text: string, { known }: Names): string[] {
  const isNamed = namedIn(text)
  return [...known].flatMap(([address, names]) => ([...names].some(isNamed) ? address : []))
}
