// Colleagues of the user's company, who find each other by name when they share.

import type { Discoverable, PeopleFound } from '../../shared/contract/sharing.ts'
import { list, onlyText, record, text } from '../../shared/untrusted.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { askGateway, replyIn, sendToGateway } from './share-gateway.ts'

const SEARCH_MS = 8000
const SETTING_MS = 10_000
const SETTING = '/v1/share/discoverable'

/** Nobody when the gateway refuses: the user types on, and an address does as well. */
export async function searchPeople(query: string): Promise<PeopleFound> {
  const path = `/v1/share/people?q=${encodeURIComponent(query.trim())}`
  const response = await sendToGateway(path, { timeoutMs: SEARCH_MS })
  const reply = record(await replyIn(response))
  if (!response.ok) return { org: null, items: [] }
  const people = list(reply.items).map(record)
  return {
    org: onlyText(reply.org) ?? null,
    items: people.map(({ name, email }) => ({ name: text(name), email: text(email) })),
  }
}

/** Whether they find the user. */
export async function getDiscoverable(): Promise<Discoverable> {
  return asSetting(
    await askGateway(SETTING, { timeoutMs: SETTING_MS, failure: "Couldn't load that setting." }),
  )
}

/** In turn, because the last choice counts. */
export function setDiscoverable(on: boolean): Promise<Discoverable> {
  return inTurn('discoverable', async () =>
    asSetting(
      await askGateway(SETTING, {
        method: 'POST',
        body: { on },
        timeoutMs: SETTING_MS,
        failure: "Couldn't save that setting.",
      }),
    ),
  )
}

function asSetting({ org, on }: Record<string, unknown>): Discoverable {
  return { org: onlyText(org) ?? null, on: Boolean(on) }
}
