// Questions that were asked on another screen, such as in a running meeting, stand in the chat with the place where that was.

const ROW = /^📍 \[(.*?)\] (.+)$/s

export function askedElsewhere(place: string, question: string): string {
  return `📍 [${place}] ${question}`
}

/** Null for what was written in the chat. */
export function readAskedElsewhere(content: string): { place: string; question: string } | null {
  const [, place, question] = ROW.exec(content) ?? []
  return place !== undefined && question ? { place, question } : null
}
