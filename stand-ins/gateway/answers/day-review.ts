import { isChinese } from './speech.ts'

const LEAST_CHARS = 120

/** Makes a page of each meeting with a summary and of each long dictation, and asks about the first commitment and the last thing that the user wanted to know. */
export function reviewDay(given: string) {
  const entries = [...given.matchAll(/^\[((?:meeting|dictation):[^\]]+)\] (.*)((?:\n {2}.*)*)/gm)]
  const imports = entries.flatMap(([, source, head = '', lines = '']) => {
    const body = [head, ...lines.split('\n').filter((line) => !/^ {2}(?:summary source:|\()/.test(line))]
      .map((line) => line.trim())
      .filter(Boolean)
      .join('\n\n')
      .slice(0, 1500)
    const title = head.replace(/ — with .*|^\w+: /g, '').slice(0, 40)
    return body.length < LEAST_CHARS ? [] : { source, title, body }
  })
  const [, promise = ''] = /^ {2}my commitments: (.*?)(?: \| .*)?$/m.exec(given) ?? []
  const q = isChinese(promise)
    ? `“${promise.slice(0, 60)}”进展如何？`
    : `How far is “${promise.slice(0, 60)}”?`
  const asked = /^\[chat:\d+\] User: (.{1,110}[?？])(?:\n {2}Ombrel: (.+))?$/gm
  const [wondered] = [...given.matchAll(asked)].slice(-1)
  // The rules can find out nothing new, so they bring back what the answer was.
  const known = wondered?.[2] ?? (isChinese(wondered?.[1] ?? '') ? '还没有回答。' : 'This has no answer yet.')
  const questions = [
    ...(promise ? [{ kind: 'follow-up', q, why: promise, plan: 'meetings' }] : []),
    ...(wondered ? [{ kind: 'interest', q: wondered[1], why: known, plan: 'Knowledge' }] : []),
  ]
  return { imports: imports.slice(0, 3), questions }
}
