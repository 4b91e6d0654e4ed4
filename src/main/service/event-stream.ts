import { parsedJson } from '../../shared/untrusted.ts'

/**
 * Yields the events of a stream from the local service. Each event is one JSON value, and anything else is ignored. The
 * pieces in which a stream arrives may end anywhere, even in the middle of a character.
 */
export async function* readEvents(body: ReadableStream<Uint8Array>): AsyncGenerator<unknown> {
  const decoder = new TextDecoder()
  let unread = ''
  for await (const piece of body) {
    unread += decoder.decode(piece, { stream: true }).replaceAll('\r', '')
    const events = unread.split('\n\n')
    unread = events.pop()!
    for (const event of events) {
      const value = parse(event)
      if (value !== undefined) yield value
    }
  }
}

function parse(event: string): unknown {
  const data = event.split('\n').filter((line) => line.startsWith('data:'))
  return parsedJson(data.map((line) => line.slice('data:'.length).trim()).join('\n'))
}
