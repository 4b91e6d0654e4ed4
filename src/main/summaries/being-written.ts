import { runningWork, setRunningWork } from '../foundation/running-work.ts'
import { pushToAll } from '../windows/push.ts'

/**
 * Does some work on the summary of a meeting. Until the work ends, even with an error, lists and open pages show that
 * the summary is being written.
 */
export async function whileWriting<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
  setWriting(id, [...runningWork.summariesBeingWritten, id])
  try {
    return await work()
  } finally {
    // Other work on the same meeting may still be going on.
    const { summariesBeingWritten } = runningWork
    setWriting(id, summariesBeingWritten.toSpliced(summariesBeingWritten.indexOf(id), 1))
  }
}

function setWriting(id: string, summariesBeingWritten: string[]): void {
  setRunningWork({ summariesBeingWritten })
  pushToAll('meetings:summaryUpdated', { id })
}
