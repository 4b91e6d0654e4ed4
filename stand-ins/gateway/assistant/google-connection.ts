// Talks about the connection to Google Workspace, which the user sets up in a panel of the chat.

import { textIn } from '../../../src/shared/interface-language.ts'
import { parsedJson, record, texts } from '../../../src/shared/untrusted.ts'
import { call, type Move, resultOf } from './move.ts'
import type { Talk } from './talk.ts'

/**
 * Makes no tool call, only a reply. The context holds the setup marker while the panel is open, so
 * the reply then just points there; otherwise it offers a >>> line that starts the setup.
 */
export function connectGoogle({ context, language }: Talk): Move {
  if (context.includes('GOOGLE WORKSPACE SETUP MODE')) {
    return textIn(language, {
      en: 'The panel below leads you through it, one step at a time. Ask me if anything on Google’s pages is unclear.',
      zh: '照着下面的面板一步一步来就行。Google 的页面上有不明白的，随时问我。',
    })
  }
  return textIn(language, {
    en: 'You can connect Google right here in the chat.\n\n>>> [setup:start] Set up Google Workspace',
    zh: '在聊天里就能连接 Google。\n\n>>> [setup:start] 设置 Google Workspace',
  })
}

/**
 * Runs in two passes. The first finds no result and returns the call; once the tool has answered,
 * the same question leads here again and the result is put into words.
 */
export function googleStatus(talk: Talk): Move {
  const result = resultOf(talk, 'google_setup_status')
  if (result === undefined) return call('google_setup_status')
  // A result without a truthy signed_in is told as not connected, and the email and services are
  // then left out.
  const { signed_in, email, services } = record(parsedJson(result))
  const names = texts(services).join(', ')
  return textIn(talk.language, {
    en: signed_in ? `Google is connected as ${email}: ${names}.` : 'Google isn’t connected yet.',
    zh: signed_in ? `Google 已连接（${email}）：${names}。` : 'Google 还没有连接。',
  })
}

export function disconnectGoogle(talk: Talk): Move {
  const result = resultOf(talk, 'google_logout')
  if (result === undefined) return call('google_logout')
  // Any result that doesn't begin with "Signed out" turns the reply into a question, so a logout
  // that didn't happen isn't reported as done. Results that begin with HELD are caught earlier, in
  // nextMove.
  const isDone = result.startsWith('Signed out')
  return textIn(talk.language, {
    en: isDone ? 'You are signed out of Google.' : 'Do you want me to sign you out of Google?',
    zh: isDone ? '已退出 Google。' : '要我退出你的 Google 登录吗？',
  })
}
