// Which meetings the local service records right now, as its latest answer had it.

let sessions = new Set<string>()
let heardAt = Number.NEGATIVE_INFINITY

export function noteActiveSessions(ids: string[]): void {
  sessions = new Set(ids)
  heardAt = Date.now()
}

/** Before the first answer the age is infinite: nothing is known. */
export function activeSessionsSnapshot(): { ids: Set<string>; ageMs: number } {
  return { ids: sessions, ageMs: Date.now() - heardAt }
}
