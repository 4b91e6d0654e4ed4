import { runningWork, setRunningWork } from '../foundation/running-work.ts'
import { pushToAll } from '../windows/push.ts'

/** Minutes are being written until the work ends, however it ends; lists and open pages show it. */
export async function whileWriting<Result>(id: string, work: () => Promise<Result>): Promise<Result> {
  setWriting(id, [...runningWork.finalizing, id])
  try {
    return await work()
  } finally {
    // Work for the same meeting may go on elsewhere.
    setWriting(id, runningWork.finalizing.toSpliced(runningWork.finalizing.indexOf(id), 1))
  }
}

function setWriting(id: string, finalizing: string[]): void {
  setRunningWork({ finalizing })
  pushToAll('meetings:summaryUpdated', { id })
}
