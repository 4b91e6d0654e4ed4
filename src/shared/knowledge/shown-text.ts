// Removes from the Markdown of a page what readers don't see, so that a copy for other people doesn't contain it either.

import { marksFromComments } from '../meetings/summary-anchors.ts'
import { changeOutsideCode } from './prose.ts'

/** Removes HTML comments, but not what keeps a point from others. A comment without an end stays, with everything after it. */
export function withoutComments(markdown: string): string {
  return marksFromComments(markdown).replace(/<!--[\s\S]*?(?:(-->)(?:\r?\n)?|$)/g, (comment, end) =>
    end ? '' : comment,
  )
}

/** The comments around what Ombrel writes into pages. An excerpt can begin or end in the middle of one: then it begins with "…". */
const MARKER = /<!-- \/?ombrel:[^<>]*>\s*|(?<=^…)(?:!?-*\s)?[^\s<>]{0,40}\s?-->\s*|<!-[^<>…]*(?=…?$)/g

export function withoutMarkers(excerpt: string): string {
  return excerpt.replace(MARKER, '')
}

/** Cuts off the transcript of a meeting's page, and the text from the screen that follows it. */
export function withoutTranscript(body: string): string {
  const start = body.search(/^#{1,3}[ \t]+transcript[ \t]*\r?$/im)
  return start < 0 ? body : `${body.slice(0, start).trimEnd()}\n`
}

/**
 * Some people write comments as invisible links that lead nowhere: "[//]: # (ask Ann first)". They may be in a quote or a list.
 */
const HIDDEN_LINE = /^[ \t>]*(?:[-*+][ \t]+)?\[[^[\]\n]+\]:[ \t]*(?:#|<#?>)(?:[ \t].*)?(?:\n|$)/gm

export function withoutHidden(markdown: string): string {
  return changeOutsideCode(withoutComments(markdown), (text) => text.replace(HIDDEN_LINE, ''))
}
