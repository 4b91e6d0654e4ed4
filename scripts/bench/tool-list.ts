/*
 * Builds 1,000 tools with 60 parameters each, and times `toolListing` on them with and without a
 * query. The tools are made once, outside the measured functions, so only the work on the list
 * counts.
 */
import { toolListing } from '../../src/main/connections/tool-listing.ts'
import { type Figure, medians, timeOf } from './figure.ts'

const TOOLS = 1000
/**
 * Has to stay above 50, since each tool requires `field_50`.
 */
const PARAMETERS = 60
const SENTENCE =
  'Changes the fields of a record in the chosen project, and returns it as it is stored afterwards. '

/** Measures how long the list of a server with very many tools takes, until the model can read it. */
export async function measureToolList(): Promise<Figure[]> {
  const properties = Object.fromEntries(
    Array.from({ length: PARAMETERS }, (_, n) => [
      `field_${n}`,
      {
        description: SENTENCE.repeat(5),
        anyOf: [{ type: 'array', items: { enum: ['open', 'closed', 'waiting'] } }, { type: 'null' }],
      },
    ]),
  )
  // Each tool gets its own copy of the parameters, as if parsed from a server's answer. With a
  // shared object, the list would hold 60 descriptions in memory instead of 60,000.
  const tools = Array.from({ length: TOOLS }, (_, n) => ({
    name: `change_record_${n}`,
    description: SENTENCE.repeat(12),
    inputSchema: { type: 'object', properties: structuredClone(properties), required: ['field_50'] },
  }))
  const times = await medians(15, {
    list: timeOf(() => toolListing('mcp:tracker', tools)),
    search: timeOf(() => toolListing('mcp:tracker', tools, { query: 'record' })),
  })
  return [
    { name: 'List of 1,000 tools for the model', value: times.list, unit: 'ms', limit: 50 },
    { name: 'Search in 1,000 tools for the model', value: times.search, unit: 'ms', limit: 50 },
  ]
}
