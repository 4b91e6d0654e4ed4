// People of one company can find each other by name when they share something, unless they have switched that off.

import type { Discoverable, PeopleFound } from '../../shared/contract/share.ts'
import { list, onlyText, record, text } from '../../shared/untrusted.ts'
import { ErrorForUser } from '../foundation/error-for-user.ts'
import { inTurn } from '../foundation/in-turn.ts'
import { askGateway, readReply, SIGNED_OUT, sendToGateway } from './share-gateway.ts'

const SEARCH_MS = 8000
const SETTING_MS = 10_000
const SETTING = '/v1/share/discoverable'

/** Finds nobody if the gateway refuses: the user can type the whole address instead. */
export async function searchPeople(query: string): Promise<PeopleFound> {
  const path = `/v1/share/people?q=${encodeURIComponent(query.trim())}`
  const response = await sendToGateway(path, { timeoutMs: SEARCH_MS })
  const reply = record(await readReply(response))
  if (!response.ok) return { org: null, items: [] }
  const people = list(reply.items).map(record)
  return {
    org: onlyText(reply.org) ?? null,
    items: people.map(({ name, email }) => ({ name: text(name), email: text(email) })),
  }
}

/** Returns whether colleagues can find the user by name. */
export async function getDiscoverable(): Promise<Discoverable> {
  const failure = { en: "Couldn't load that setting.", zh: '没能读取这项设置。' }
  try {
    return asSetting(await askGateway(SETTING, { timeoutMs: SETTING_MS, failure }))
  } catch (error) {
    const isSignedOut = error instanceof ErrorForUser && error.texts === SIGNED_OUT
    if (isSignedOut) return { org: null, on: false, isSignedOut }
    throw error
  }
}

/** Sends one choice after the other, so that the last one counts when the user switches quickly. */
export function setDiscoverable(on: boolean): Promise<Discoverable> {
  return inTurn('discoverable', async () =>
    asSetting(
      await askGateway(SETTING, {
        method: 'POST',
        body: { on },
        timeoutMs: SETTING_MS,
        failure: { en: "Couldn't save that setting.", zh: '没能保存这项设置。' },
      }),
    ),
  )
}

function asSetting({ org, on }: Record<string, unknown>): Discoverable {
  return { org: onlyText(org) ?? null, on: Boolean(on) }
}
