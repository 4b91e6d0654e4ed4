// A field in which the user types addresses or, if their company uses Ombrel, the names of colleagues.

import { textIn } from '../../src/shared/interface-language.ts'
import { mailboxesIn } from '../../src/shared/mail-addresses.ts'
import { isEmailAddress } from '../../src/shared/meetings/invitees.ts'
import { asSearched } from '../../src/shared/words/searchable.ts'
import { ombrel } from '../ombrel.ts'
import { languageNow } from '../ui/language.ts'
import type { Person } from './people-names.ts'

export interface Typed {
  text: string
  /** The colleagues who match the typed name. */
  colleagues: Person[]
  /** The company whose people can be found by name; null while unknown, and for users without one. */
  org: string | null
  /** What is wrong in the form. Disappears when the user types. */
  error: string | null
}

export const NOTHING_TYPED: Typed = { text: '', colleagues: [], org: null, error: null }

interface Waits {
  /** A name is looked up when the user has not typed for this long. */
  restMs: number
  /** Later answers are ignored, since the list would change while the user is choosing from it. */
  latestMs?: number
}

const SHORTEST_NAME = 2

/** Keeps its state in the store of the form that contains the field. */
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
    // Enter picks the first colleague in the list, so those who no longer match the text are removed at once.
    const colleagues = form.getState().colleagues.filter((person) => matches(person, name))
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
    /** Returns the typed addresses and empties the field. Returns null, and shows an error, if something typed is no address. */
    take(): string[] | null {
      const pieces = piecesOf(form.getState().text)
      const wrong = pieces.find((piece) => !isEmailAddress(piece))
      if (wrong) {
        const error = textIn(languageNow(), {
          en: `"${wrong}" doesn't look like an email address.`,
          zh: `「${wrong}」不像是邮箱地址。`,
        })
        form.setState({ error })
        return null
      }
      if (pieces.length > 0) type('')
      return [...new Set(pieces)]
    },
  }
}

/** Returns the parts of the text that are complete addresses. */
export function addressesIn(text: string): string[] {
  return piecesOf(text).filter(isEmailAddress)
}

/** Returns the addresses in the text, and what is none. */
function piecesOf(text: string): string[] {
  return mailboxesIn(text).map(({ name, address }) => address || name)
}

/** Whether the name or the address contains the typed text. */
export function matches({ name, email }: Person, query: string): boolean {
  return asSearched(name).includes(asSearched(query)) || email.includes(query)
}
