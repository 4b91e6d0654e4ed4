// Looks up and books meeting rooms with a tool server. `npm start` offers such servers to try.

import { readTimes } from '../../../src/shared/dates/read-times.ts'
import { textIn } from '../../../src/shared/interface-language.ts'
import { upper } from '../answers/wording.ts'
import { call, type Move } from './move.ts'
import { tell } from './results.ts'
import type { Talk } from './talk.ts'

/** Finds the ids of the tool servers in what the application has added to the question. */
const SERVER = /\bmcp:[\p{L}\p{N}-]+(?= \()/gu
export const ROOM = /\b(?:harbour|lighthouse|boathouse)\b/i

const PROBLEM = /^Tool error: (.*?)(?: END your reply with the line "(.*?)".*)?$/m

/** Books a room if the user has named one and a time. Otherwise, it lists the rooms. */
export function aboutRooms(talk: Talk): Move {
  const { question, context, language } = talk
  const [room = ''] = ROOM.exec(question) ?? []
  const time = readTimes(question)
    .map(({ words }) => words)
    .join(' ')
  const [tool, inner] =
    room && time && /\bbook\b|订/i.test(question)
      ? ['book_room', { room: upper(room.toLowerCase()), time }]
      : ['list_rooms', {}]
  const asked = talk.calls.filter(({ name }) => name === 'call_skill')
  const done = asked.find(({ args }) => args.tool_name === tool)
  if (done) return tell(done, language)

  const server = asked.find(({ result }) => result.includes(`- ${tool}(`))
  if (server) return call('call_skill', { ...server.args, tool_name: tool, arguments: inner })
  const next = (context.match(SERVER) ?? []).find((id) => !asked.some(({ args }) => args.skill_id === id))
  if (next) return call('call_skill', { skill_id: next, tool_name: '' })
  const [, problem, chip] = PROBLEM.exec(asked.map(({ result }) => result).join('\n')) ?? []
  if (problem) return chip ? `${problem}\n\n${chip}` : problem
  return textIn(language, {
    en: 'None of your tools knows the rooms. Help shows you tool servers to try: add one under Settings → MCP servers, and ask me again.',
    zh: '你的工具里还没有管会议室的。「帮助」里有可以试用的工具服务器，在设置 → MCP 服务器里添加一个，再来问我。',
  })
}
