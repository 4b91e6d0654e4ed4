// Questions that the user asked on another screen, such as in a running meeting, appear in the chat with the name of that place.

const ROW = /^📍 \[(.*?)\] (.+)$/s

export function askedElsewhere(place: string, question: string): string {
  return `📍 [${place}] ${question}`
}

/** Reads the place and the question out of a row of the chat; null if the row was written in the chat itself. */
export function readAskedElsewhere(content: string): { place: string; question: string } | null {
  const [, place, question] = ROW.exec(content) ?? []
  return place !== undefined && question ? { place, question } : null
}
