/*
 * Pins how "@" tags are read and cut out of a message, and how the words that speak to an agent
 * are taken off a task. Both tables use exact strings, so spacing and leftover punctuation count
 * too.
 */
import { expect, test } from 'vitest'
import { parseMentions, stripBareLead } from './agent-mentions.ts'

// Only a joining word between tags vanishes: " and " is dropped, while ", then " survives as
// "then" once its leading comma is trimmed.
test.each([
  ['@Claude Code 把昨天会上定的鉴权方案写成 ADR', 'claude', '把昨天会上定的鉴权方案写成 ADR'],
  ['Ask @codex to list the config diff', 'codex', 'Ask to list the config diff'],
  ['@cc 看一下 gmail', 'claude', '看一下 gmail'],
  ['@CLAUDE的方案不对', 'claude', '的方案不对'],
  ['@antigravity, then @Cursor', 'gemini cursor', 'then'],
  ['@claude code and @claude again', 'claude', 'again'],
  ['帮我@claude 看看这个', 'claude', '帮我 看看这个'],
  ['write to ben@codex.io', '', 'write to ben@codex.io'],
  ['npm i @claude/sdk', '', 'npm i @claude/sdk'],
  ['@nobody here', '', '@nobody here'],
  ['翻译「@codex 看一下」', '', '翻译「@codex 看一下」'],
])('reads the tags of "%s"', (text, agents, stripped) => {
  expect(parseMentions(text)).toEqual({ agents: agents.split(' ').filter(Boolean), stripped })
})

// The last two rows have neither an asking word before the name nor one like 帮我 after it, so the
// text comes back whole.
test.each([
  ['让 claude 用一句话告诉我 HN 首页第一条', '用一句话告诉我 HN 首页第一条'],
  ['让 claude 和 codex 都看看 HN 首页第一条，各用一句话总结', '看看 HN 首页第一条，各用一句话总结'],
  ['ask codex to list the config diff', 'list the config diff'],
  ['claude 帮我看看这段代码', '看看这段代码'],
  ['use codex: tomorrow’s agenda as a table', 'tomorrow’s agenda as a table'],
  ['看看 HN 首页第一条', '看看 HN 首页第一条'],
  ['claude', 'claude'],
  ['Claude Code 的安装步骤是什么', 'Claude Code 的安装步骤是什么'],
])('takes the name off the task "%s"', (text, task) => {
  expect(stripBareLead(text)).toBe(task)
})
