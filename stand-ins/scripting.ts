// Lets a test set the next answers of a stand-in, and read the requests that it has got. The test does this with requests to
// paths below /stand-in/, which need a secret that the test has chosen at the start. Without a secret, these paths don't
// exist.

import { type Gatekeeper, json, type Reply, type Request } from './serving.ts'

export interface NextReply {
  /** The beginning of the path that this reply is for. */
  path: string
  method?: string
  /** If set, the reply is only used for requests whose body contains this text. */
  having?: string
  status?: number
  headers?: Record<string, string>
  json?: unknown
  text?: string
  base64?: string
  delayMs?: number
  /** The request isn't answered until the test resets the script. */
  held?: boolean
  /** "pass" gives the ordinary answer (after the delay), "hang" gives none, and "reset" breaks the connection. */
  does?: 'answer' | 'pass' | 'hang' | 'reset'
  /** How many requests get this reply: 1 by default, and 0 for all that follow. */
  times?: number
}

export interface AskedRequest {
  method: string
  path: string
  query: string
  headers: Record<string, string>
  body: string
}

const KEPT_REQUESTS = 2000
// The real timer is stored here, since a test in the same process may replace it with a fake one later.
const startTimer = setTimeout

export function createScript(secret: string | undefined): Gatekeeper {
  let next: NextReply[] = []
  let asked: AskedRequest[] = []
  let scriptEnds = Promise.withResolvers<void>()

  function control(request: Request): Reply | null {
    switch (`${request.method} ${request.path}`) {
      case 'POST /stand-in/next':
        next.push(request.fields as unknown as NextReply)
        return json({ ok: true })
      case 'DELETE /stand-in/next':
        next = []
        scriptEnds.resolve()
        scriptEnds = Promise.withResolvers()
        return json({ ok: true })
      case 'GET /stand-in/asked': {
        const start = request.query.get('path') ?? ''
        return json(asked.filter((one) => one.path.startsWith(start)))
      }
      case 'DELETE /stand-in/asked':
        asked = []
        return json({ ok: true })
      default:
        return null
    }
  }

  function take(request: Request): NextReply | undefined {
    const found = next.find(
      (reply) =>
        request.path.startsWith(reply.path) &&
        (!reply.method || reply.method === request.method) &&
        (!reply.having || request.body.includes(reply.having)),
    )
    if (found?.times === 0) return found
    if (found) found.times = (found.times ?? 1) - 1
    if (found?.times === 0) next.splice(next.indexOf(found), 1)
    return found
  }

  return async (request, response) => {
    if (request.path.startsWith('/stand-in/')) {
      const allowed = secret && request.headers['x-stand-in-secret'] === secret
      return allowed ? control(request) : json({ error: 'not found' }, 404)
    }
    if (!secret) return null
    asked.push({
      method: request.method,
      path: request.path,
      query: request.query.toString(),
      headers: request.headers as Record<string, string>,
      body: request.body.toString('utf8'),
    })
    if (asked.length > KEPT_REQUESTS) asked.shift()

    const reply = take(request)
    if (!reply) return null
    if (reply.delayMs) await new Promise((resolve) => startTimer(resolve, reply.delayMs))
    if (reply.held) await scriptEnds.promise
    if (reply.does === 'pass') return null
    if (reply.does === 'hang') return 'taken'
    if (reply.does === 'reset') {
      response.destroy()
      return 'taken'
    }
    return scriptedReply(reply)
  }
}

function scriptedReply({ status, headers, json: value, text, base64 }: NextReply): Reply {
  if (value !== undefined)
    return { ...json(value, status), headers: { 'Content-Type': 'application/json', ...headers } }
  return { status, headers, body: base64 === undefined ? (text ?? '') : Buffer.from(base64, 'base64') }
}
