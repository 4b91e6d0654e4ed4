import { ombrel } from '../ombrel.ts'
import { loadPages } from './known-pages.ts'

const PULL_EVERY_MS = 60_000
let pulledAt = 0

/** Fetches what others share with the user, and lists what has come; answers the function that ends it. */
export function followSharedPages(): () => void {
  if (Date.now() - pulledAt >= PULL_EVERY_MS) {
    ombrel.share.pull().then(
      () => {
        pulledAt = Date.now()
      },
      // The next visit tries again.
      () => {},
    )
  }
  return ombrel.share.onChanged(() => void loadPages())
}
