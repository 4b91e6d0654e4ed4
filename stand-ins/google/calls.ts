// Google's interfaces, as far as Ombrel and the assistant use them.

import { googleAddress } from './addresses.ts'
import { calendarList, eventList } from './calendars.ts'
import { getFile, listFiles } from './drive.ts'
import { getMail, getThread, listMails, listThreads } from './gmail.ts'
import { isOn } from './project.ts'
import { GoogleRefusal } from './refusal.ts'
import { projectOfCalls, readSession } from './session.ts'
import { faultOf, type GoogleFault } from './told.ts'

export type Given = Record<string, unknown>
type Call = (given: Given, me: string) => unknown

const notFound = () => {
  throw refusal('not found')
}

const CALLS: Record<string, Call> = {
  'gmail users getProfile': (_, emailAddress) => ({ emailAddress }),
  'gmail users threads list': listThreads,
  'gmail users threads get': (given, me) => getThread(given, me) ?? notFound(),
  'gmail users messages list': listMails,
  'gmail users messages get': (given, me) => getMail(given, me) ?? notFound(),
  'calendar calendarList get': (_, me) => ({ id: me, summary: me, primary: true }),
  'calendar calendarList list': (_, me) => calendarList(me),
  'calendar events list': (given, me) => eventList(given, me),
  'drive about get': (_, emailAddress) => ({ user: { emailAddress } }),
  'drive files list': listFiles,
  'drive files get': (given) => getFile(given.fileId) ?? notFound(),
  'docs documents get': ({ documentId }) => getFile(documentId) ?? notFound(),
  'sheets spreadsheets get': ({ spreadsheetId }) => getFile(spreadsheetId) ?? notFound(),
}

const SERVICES: Record<string, { api: string; scope: RegExp }> = {
  gmail: { api: 'gmail.googleapis.com', scope: /\/gmail\./ },
  calendar: { api: 'calendar-json.googleapis.com', scope: /\/calendar/ },
  drive: { api: 'drive.googleapis.com', scope: /\/drive/ },
  docs: { api: 'docs.googleapis.com', scope: /\/documents|\/drive/ },
  sheets: { api: 'sheets.googleapis.com', scope: /\/spreadsheets|\/drive/ },
}

/** Makes a call of the signed-in user. The words are the service, the resources and the method. */
export function callGoogle(
  words: string[],
  params: Given,
  body: Given,
  { email, scopes } = readSession(),
): unknown {
  const [name = ''] = words
  const service = SERVICES[name]
  const call = CALLS[words.join(' ')]
  if (!service || !call) throw new GoogleRefusal(400, `There is no "${words.join(' ')}".`, 'badRequest', 3)
  const project = projectOfCalls()
  const fault = faultOf(name)
  if (fault) throw refusal(fault, service.api, project)
  if (!isOn(service.api, project)) throw refusal('api off', service.api, project)
  if (!scopes.some((scope) => service.scope.test(scope))) throw refusal('no scope', service.api, project)
  return call({ ...params, ...body }, email)
}

function refusal(fault: GoogleFault, api = '', project = ''): GoogleRefusal {
  const page = googleAddress('console.developers.google.com', `/apis/api/${api}/overview?project=${project}`)
  switch (fault) {
    case 'expired':
      return new GoogleRefusal(401, 'invalid_grant: Token has been expired or revoked.', 'authError', 2)
    case 'api off':
      return new GoogleRefusal(
        403,
        `The API has not been used in project ${project} before or it is disabled. Enable it by visiting ${page} then retry.`,
        'accessNotConfigured',
      )
    case 'no scope':
      return new GoogleRefusal(
        403,
        'Request had insufficient authentication scopes.',
        'insufficientPermissions',
      )
    case 'not found':
      return new GoogleRefusal(404, 'Requested entity was not found.', 'notFound')
    case 'no network':
      return new GoogleRefusal(503, 'dns error: failed to lookup address information', 'network', 4)
    default:
      return new GoogleRefusal(500, 'Internal error encountered.', 'backendError')
  }
}
