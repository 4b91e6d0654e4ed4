/*
 * Runs isMarkdown over two shared lists, one that must be refused and one that must be accepted.
 */
import { expect, test } from 'vitest'
import { MARKDOWN_TEXTS, PLAIN_TEXTS } from '../../testing/pasted-texts.ts'
import { isMarkdown } from './is-markdown.ts'

test.each(PLAIN_TEXTS)('%j was not written as Markdown', (text) => {
  expect(isMarkdown(text)).toBe(false)
})

test.each(MARKDOWN_TEXTS)('%j was written as Markdown', (text) => {
  expect(isMarkdown(text)).toBe(true)
})
