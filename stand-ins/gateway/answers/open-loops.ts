/*
 * Collects open tasks from a prompt, either from the numbered lists of a summary or from promises
 * in transcripts. Both ways give partial loops, which are then completed with a due date and fixed
 * values. A loop's own `who` replaces the empty one because it is spread after it.
 */
import { dateText, dayIn } from './dates.ts'
import { isPromise } from './kinds.ts'
import { readSpeech } from './speech.ts'
import { task, upper } from './wording.ts'

/** Finds what is still to be done: in the lists of a meeting's summary, or in what people promised on a day. */
export function findOpenLoops(given: string) {
  const [, day = ''] = /^(?:MEETING: .* on|THE DAY:) (\d{4}-\d\d-\d\d) — /m.exec(given) ?? []
  // Without a time, the date would be read as UTC and could fall on the day before in local time.
  const saidOn = new Date(`${day}T12:00`)
  const [material = ''] = given.split('\nOPEN LOOPS:\n')
  const found = material.includes('\nACTION ITEMS (') ? listedIn(material) : promisedIn(material)
  const loops = found.map((loop) => {
    // Summaries contain dates such as "2026-01-09", but people say "on Friday".
    const [date] = /\d{4}-\d\d-\d\d/.exec(loop.quote) ?? []
    const spoken = dayIn(loop.quote, saidOn)
    return {
      who: [],
      ...loop,
      due: date ?? (spoken && dateText(spoken)),
      due_time: null,
      due_source: 'stated',
      origin: 'explicit',
      stakes: 2,
      confidence: 0.9,
      same_as: null,
    }
  })
  return { loops, resolved: [] }
}

function listedIn(notes: string) {
  // Relies on the order of the headings: the first list is the user's own, the second is awaited.
  const [, own = '', awaited = ''] = notes.split(/^(?:ACTION ITEMS|WAITING ON) \(.*\):$/m)
  const lines = (list: string) => [...list.matchAll(/^(\d+)\. (.+)$/gm)]
  return [
    ...lines(own).map(([, number, text]) => ({
      what: text!,
      kind: 'mine',
      quote: text!,
      action: Number(number),
    })),
    ...lines(awaited).map(([, number, text]) => {
      // "Ana: send the plan" gives Ana and the task; without a colon the whole text is the task
      // and nobody is named.
      const [, who, what = text!] = /^([^:：]{2,40})[:：] *(.+)$/.exec(text!) ?? []
      return {
        what: upper(what),
        kind: 'waiting',
        who: who ? [who] : [],
        quote: text!,
        action: Number(number),
      }
    }),
  ]
}

function promisedIn(material: string) {
  // The capturing group keeps the sources, so they stand at even places, each followed by its
  // text.
  const [, ...blocks] = material.split(/^\[([^\]\n]+)\].*$/m)
  return blocks.flatMap((source, at) =>
    at % 2 === 0
      ? readSpeech(blocks[at + 1]!)
          .filter(isPromise)
          .map((one) => ({ what: task(one), kind: 'mine', quote: one.text, source }))
      : [],
  )
}
