// What was typed into a form that shares something, until it is sent: closing the form by mistake loses none of it.

interface Unsent {
  note?: string
  /** Addresses that were typed and stand in the form. */
  added?: string[]
}

const unsent = new Map<string, Unsent>()

/** `sourceKey` names what the form shares. */
export function keepTyped(sourceKey: string, typed: Unsent): void {
  unsent.set(sourceKey, { ...typedBefore(sourceKey), ...typed })
}

export function typedBefore(sourceKey: string): Unsent {
  return unsent.get(sourceKey) ?? {}
}

export function forgetTyped(sourceKey: string): void {
  unsent.delete(sourceKey)
}
