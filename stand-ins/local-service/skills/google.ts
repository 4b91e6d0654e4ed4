// The skill for Google Workspace. It uses the sign-in of Ombrel's Google tool. The calendars can also be read without one.

import { calendarList, eventList } from '../../google/calendars.ts'
import { callGoogle, type Given } from '../../google/calls.ts'
import { getFile, handedOver } from '../../google/drive.ts'
import { HELPERS, LATER_HELPERS } from '../../google/helpers.ts'
import { type GoogleSession, readClient, readSession } from '../../google/session.ts'
import { toldGoogle } from '../../google/told.ts'
import { account } from '../account.ts'
import type { Skill } from './skill.ts'

const FILE_IDS = ['documentId', 'spreadsheetId', 'presentationId', 'fileId']

function session(): GoogleSession {
  try {
    return readSession()
  } catch {
    throw new Error("Google Workspace isn't connected. Connect it in Ombrel first.")
  }
}

function isSignedIn(): boolean {
  try {
    readSession()
    return true
  } catch {
    return false
  }
}

function run({ service, resource, sub_resource, method, helper, flags, params, json }: Given): unknown {
  const given = (params ?? {}) as Given
  const words = [service, resource, sub_resource, method].filter(Boolean).map(String)
  if (!isSignedIn()) {
    const me = account()?.email ?? 'primary'
    if (words.join(' ') === 'calendar calendarList list') return calendarList(me)
    if (words.join(' ') === 'calendar events list') return eventList(given, me)
  }

  const { email } = session()
  if (helper) {
    const name = `${service} +${String(helper).replace(/^\+/, '')}`
    const isMissing = toldGoogle().version === '0.16' && LATER_HELPERS.includes(name)
    if (!HELPERS[name] || isMissing) throw new Error(`There is no helper "${name}".`)
    // The same limits hold as for the call that the helper makes.
    callGoogle(
      service === 'gmail' ? ['gmail', 'users', 'getProfile'] : ['calendar', 'calendarList', 'get'],
      {},
      {},
    )
    return HELPERS[name]((flags ?? {}) as Given, email)
  }
  const file = FILE_IDS.map((name) => given[name]).find(Boolean)
  return refusedFile(file) ?? callGoogle(words, given, (json ?? {}) as Given)
}

/** Google lets Ombrel's own client open only what the user has handed over. */
function refusedFile(id: unknown) {
  const isBundled = readClient().client_id.endsWith('-ombrel.apps.googleusercontent.com')
  if (!id || !isBundled || handedOver().includes(String(id))) return null
  return { reason: 'bundled_no_access', message: 'The user has not shared this file with Ombrel.' }
}

export const google: Skill = {
  id: 'gws',
  name: 'Google Workspace',
  tools: {
    run: {
      about:
        'Calls Google (gmail, calendar, drive, docs, sheets). Arguments: service, with helper and flags ("gmail", "+triage"; "+read" and "+reply" with message_id; "+send" with to, subject, body), or with resource, sub_resource, method, params.',
      run,
    },
    export_text: {
      about: 'The text of a document or table. Arguments: file_id.',
      run: ({ file_id, url }) => {
        session()
        const id = file_id ?? /\/d\/([\w-]+)/.exec(String(url))?.[1]
        return refusedFile(id) ?? getFile(id) ?? { error: 'There is no such file.' }
      },
    },
  },
}
