// People are added by typing: the addresses themselves or, where the company uses Ombrel, a colleague's name.

import { isEmailAddress } from '../../src/shared/meetings/invitees.ts'
import { ombrel } from '../ombrel.ts'
import type { Person } from './people-names.ts'

export interface Typed {
  text: string
  /** The colleagues whom the typed name fits. */
  colleagues: Person[]
  /** The company in which names are looked up; null until a name was found to have one. */
  org: string | null
  /** What is wrong in the form; typing takes it away. */
  error: string | null
}

export const NOTHING_TYPED: Typed = { text: '', colleagues: [], org: null, error: null }

interface Waits {
  /** Names are looked up once the typing has rested this long. */
  restMs: number
  /** What comes later would change the list under the user's hand. */
  latestMs?: number
}

const SHORTEST_NAME = 2

/** Lives beside the rest of a form's state, in the same store. */
export function createTyping(
  form: { getState: () => Typed; setState: (changes: Partial<Typed>) => void },
  { restMs, latestMs = Number.POSITIVE_INFINITY }: Waits,
) {
  const known = new Map<string, Person[]>()
  let hasDirectory = true
  let sought = ''
  let resting: ReturnType<typeof setTimeout>

  function lookUp(name: string): void {
    clearTimeout(resting)
    sought = name
    const isName = name.length >= SHORTEST_NAME && !name.includes('@')
    // Enter takes the first of the list, so nobody stays in it whom the text no longer fits.
    const colleagues = form.getState().colleagues.filter((person) => fits(person, name))
    form.setState({ colleagues: isName ? (known.get(name) ?? colleagues) : [] })
    if (isName && hasDirectory && !known.has(name)) resting = setTimeout(() => void ask(name), restMs)
  }

  async function ask(name: string): Promise<void> {
    const askedAt = Date.now()
    const found = await ombrel.share.people(name).catch(() => null)
    if (!found || sought !== name || Date.now() - askedAt > latestMs) return
    hasDirectory = found.org !== null
    known.set(name, found.items)
    form.setState({ org: found.org, colleagues: found.items })
  }

  function type(text: string): void {
    form.setState({ text, error: null })
    lookUp(text.trim().toLowerCase())
  }

  return {
    type,
    closeList: () => form.setState({ colleagues: [] }),
    /** The typed addresses, which leave the field; null when something there is none, which is then said. */
    take(): string[] | null {
      const pieces = piecesOf(form.getState().text)
      const wrong = pieces.find((piece) => !isEmailAddress(piece))
      if (wrong) {
        form.setState({ error: `"${wrong}" doesn't look like an email address.` })
        return null
      }
      if (pieces.length > 0) type('')
      return [...new Set(pieces)]
    },
  }
}

/** What of the text is an address already. */
export function addressesIn(text: string): string[] {
  return piecesOf(text).filter(isEmailAddress)
}

/** Also out of what was copied from a mail: "Ann Lee <ann@company.example>". */
function piecesOf(text: string): string[] {
  const entries = text.toLowerCase().split(/[,;，；、]/)
  return entries.flatMap((entry) => {
    const words = entry.split(/[\s<>]+/).filter(Boolean)
    return entry.includes('<') ? words.filter((word) => word.includes('@')) : words
  })
}

export function fits({ name, email }: Person, query: string): boolean {
  return name.toLowerCase().includes(query) || email.includes(query)
}
