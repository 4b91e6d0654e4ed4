// Names for the people with whom the user shares something, and whether they belong to the user's company.

import { type InterfaceLanguage, textIn } from '../../src/shared/interface-language.ts'

export interface Person {
  /** Empty when unknown. */
  name: string
  email: string
}

export const nameOrAddress = ({ name, email }: Person) => name || email

/** Whether somebody belongs to another company. `ownDomain` is null when the user has no company address; nobody counts then. */
export function isOutside(email: string, ownDomain: string | null): boolean {
  return ownDomain !== null && email.slice(email.indexOf('@') + 1).toLowerCase() !== ownDomain
}

/** Turns the domain "northpine.example" into the name "Northpine". */
export function orgLabel(domain: string): string {
  const [label = ''] = domain.split('.')
  return label.charAt(0).toUpperCase() + label.slice(1)
}

/** The letter that is shown in place of somebody's picture. */
export function initialOf(person: Person): string {
  return /[\p{L}\p{N}]/u.exec(nameOrAddress(person))?.[0].toUpperCase() ?? '?'
}

/**
 * Returns a function that lists some of the people with these addresses by their first names, at most `most` of them. Those whose
 * name is unknown, or that of somebody else here too, are listed by their addresses.
 */
export function firstNames(
  emails: readonly string[],
  people: readonly { name: string; email?: string }[],
  most: number,
  language: InterfaceLanguage,
): (some: readonly { email: string }[]) => string {
  const nameOf = (email: string) => {
    const known = people.find((person) => person.email === email && person.name.trim())
    return known?.name.trim().split(/\s/)[0]
  }
  const names = emails.map(nameOf)
  const labelOf = ({ email }: { email: string }) => {
    const name = nameOf(email)
    return name && names.indexOf(name) === names.lastIndexOf(name) ? name : email
  }
  return (some) => joinedUpTo(most, some.map(labelOf), language)
}

/** Returns "Mia", "Mia and Bo" or "Mia, Bo and Ann". */
function joined(names: string[]): string {
  return names.length < 2 ? names.join() : `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`
}

/** Joins all names, or the first ones with how many more there are: "Mia, Bo and 2 more". */
function joinedUpTo(most: number, names: string[], language: InterfaceLanguage): string {
  if (names.length <= most) return textIn(language, { en: joined(names), zh: names.join('、') })
  const first = names.slice(0, most - 1)
  const more = names.length - first.length
  return textIn(language, {
    en: joined([...first, `${more} more`]),
    zh: `${first.join('、')}，另有 ${more} 人`,
  })
}
