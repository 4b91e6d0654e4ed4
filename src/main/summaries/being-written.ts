import { beginWork } from '../foundation/running-work.ts'
import { pushToAll } from '../windows/push.ts'

/**
 * Does some work on the summary of a meeting. Until the work ends, even with an error, lists and open pages show that
 * the summary is being written.
 */
export async function whileWriting<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
  const end = beginWork('summary', id)
  const tellPages = () => pushToAll('meetings:summaryUpdated', { id })
  tellPages()
  try {
    return await work()
  } finally {
    end()
    tellPages()
  }
}
