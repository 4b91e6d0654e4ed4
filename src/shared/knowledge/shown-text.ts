// What a page shows of its text. A copy for other people holds nothing else.

import { changeOutsideCode } from './prose.ts'

/** One without an end stays, and all that follows it. */
export function withoutComments(markdown: string): string {
  return markdown.replace(/<!--[\s\S]*?(?:(-->)(?:\r?\n)?|$)/g, (comment, end) => (end ? '' : comment))
}

/** The page of a meeting ends for its readers where the transcript and the texts of the screen begin. */
export function withoutTranscript(body: string): string {
  const start = body.search(/^#{1,3}[ \t]+transcript[ \t]*\r?$/im)
  return start < 0 ? body : `${body.slice(0, start).trimEnd()}\n`
}

/**
 * Links that lead nowhere and that nobody sees serve as comments: "[//]: # (ask Ann first)". They may stand in a quote or a
 * list.
 */
const HIDDEN_LINE = /^[ \t>]*(?:[-*+][ \t]+)?\[[^[\]\n]+\]:[ \t]*(?:#|<#?>)(?:[ \t].*)?(?:\n|$)/gm

export function withoutHidden(markdown: string): string {
  return changeOutsideCode(withoutComments(markdown), (text) => text.replace(HIDDEN_LINE, ''))
}
