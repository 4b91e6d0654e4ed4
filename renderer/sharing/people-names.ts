// How the people who get something are named, and which of them work elsewhere.

export interface Person {
  /** Empty when unknown. */
  name: string
  email: string
}

export const nameOrAddress = ({ name, email }: Person) => name || email

/** Whether somebody is not of the user's own company; without one nobody is. */
export function isOutside(email: string, ownDomain: string | null): boolean {
  return ownDomain !== null && email.slice(email.indexOf('@') + 1).toLowerCase() !== ownDomain
}

/** "Northpine" for northpine.example. */
export function orgLabel(domain: string): string {
  const [label = ''] = domain.split('.')
  return label.charAt(0).toUpperCase() + label.slice(1)
}

/** The letter that stands for somebody. */
export function initialOf(person: Person): string {
  return /[\p{L}\p{N}]/u.exec(nameOrAddress(person))?.[0].toUpperCase() ?? '?'
}

/** The first name of whoever has this address; the address when nobody knows it. */
export function firstNameOf(email: string, people: readonly { name: string; email?: string }[]): string {
  const known = people.find((person) => person.email === email && person.name.trim())
  return known ? known.name.trim().split(/\s/)[0]! : email
}

/** "Mia", "Mia and Bo", "Mia, Bo and Ann". */
function joined(names: string[]): string {
  return names.length < 2 ? names.join() : `${names.slice(0, -1).join(', ')} and ${names.at(-1)}`
}

/** All the names, or the first ones and how many more there are. */
export function joinedUpTo(most: number, names: string[]): string {
  if (names.length <= most) return joined(names)
  return joined([...names.slice(0, most - 1), `${names.length - most + 1} more`])
}
