/*
 * Serves the meeting rooms over standard input and output; booking works if OFFICE_KEY is set,
 * even to an empty value.
 */
import { StdioServerTransport } from '@modelcontextprotocol/sdk/server/stdio.js'
import { officeRooms } from './office-rooms.ts'

await officeRooms(process.env.OFFICE_KEY !== undefined).connect(new StdioServerTransport())
