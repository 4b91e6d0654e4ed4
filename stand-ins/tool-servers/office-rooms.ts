// The tools of the stand-in tool servers: the meeting rooms of an office, which can be looked up and booked.

import { Server } from '@modelcontextprotocol/sdk/server/index.js'
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js'
import { say } from '../machine-language.ts'

/**
 * Seats by room name. The keys also give the order of the list, the choices in the tool's schema
 * and the check before a booking.
 */
const ROOMS: Record<string, number> = { Harbour: 4, Lighthouse: 8, Boathouse: 20 }

/**
 * The enum only informs the client. The low-level Server passes arguments on without checking them
 * against the schema, so answer() checks the room itself.
 */
const room = { type: 'string', enum: Object.keys(ROOMS) }
const time = { type: 'string', description: 'Such as "tomorrow 14:00"' }

/**
 * The list is the same with and without a key: book_room is always offered, and it explains what
 * is missing when it is called.
 */
const TOOLS = [
  {
    name: 'list_rooms',
    description: 'Lists the meeting rooms of the office with their seats and bookings.',
    inputSchema: { type: 'object' as const, properties: {} },
    annotations: { readOnlyHint: true, openWorldHint: false },
  },
  {
    name: 'book_room',
    description: 'Books a meeting room. Colleagues see the booking.',
    inputSchema: { type: 'object' as const, properties: { room, time }, required: ['room', 'time'] },
    annotations: { readOnlyHint: false, destructiveHint: false },
  },
]

/** The bookings of everybody who uses a server of this process. */
const bookings: { room: string; time: string }[] = []

/** Without a key, the rooms can be looked up, but not booked. */
export function officeRooms(hasKey = true): Server {
  const server = new Server(
    { name: 'office-rooms', version: '1.0.0' },
    { capabilities: { tools: { listChanged: true } } },
  )
  server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: TOOLS }))
  server.setRequestHandler(CallToolRequestSchema, ({ params }) => {
    // A failure becomes an ordinary result marked isError, not a protocol error, so the assistant
    // can read the message and react, for example by naming another room.
    try {
      return { content: [{ type: 'text', text: answer(params.name, params.arguments ?? {}, hasKey) }] }
    } catch (error) {
      return { content: [{ type: 'text', text: (error as Error).message }], isError: true }
    }
  })
  return server
}

/**
 * Gives the text of a result, or throws with a text meant for the reader. The order matters:
 * listing comes before the check of the key, so it works without one, and an unknown tool is
 * reported as such whether or not there is a key.
 */
function answer(tool: string, args: Record<string, unknown>, hasKey: boolean): string {
  if (tool === 'list_rooms') return Object.keys(ROOMS).map(describe).join('\n')
  if (tool !== 'book_room') throw new Error(`There is no tool ${tool}.`)
  if (!hasKey) {
    throw new Error(
      say({
        en: 'Booking a room needs the key of the office, in OFFICE_KEY.',
        zh: '订会议室需要公司的密钥，填在 OFFICE_KEY 里。',
      }),
    )
  }
  const [room, time] = [String(args.room), String(args.time)]
  if (!(room in ROOMS)) {
    throw new Error(say({ en: `There is no room ${room}.`, zh: `没有叫 ${room} 的会议室。` }))
  }
  // The time is free text and isn't compared with earlier bookings. The entry lasts as long as the
  // process and shows up in every session's list.
  bookings.push({ room, time })
  return say({ en: `${room} is booked for ${time}.`, zh: `已订好 ${room}，时间：${time}。` })
}

/**
 * Joins the times of one room in the order of booking. After bookings for "today 9:00" and "today
 * 11:00", the English line is "Harbour: 4 seats, booked for today 9:00, today 11:00". Without
 * bookings the joined text is empty, which counts as false and gives "free".
 */
function describe(name: string): string {
  const booked = bookings.filter(({ room }) => room === name).map(({ time }) => time)
  const [seats, times] = [ROOMS[name], booked.join(', ')]
  return say({
    en: `${name}: ${seats} seats, ${times ? `booked for ${times}` : 'free'}`,
    zh: `${name}：${seats} 个座位，${times ? `已订：${times}` : '空闲'}`,
  })
}
