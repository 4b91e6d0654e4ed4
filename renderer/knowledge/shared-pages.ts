import { ombrel } from '../ombrel.ts'
import { loadPages } from './known-pages.ts'

const PULL_EVERY_MS = 60_000
let pulledAt = 0

/**
 * Fetches the pages that others share with the user, at most once a minute, and reads the list again whenever such pages have
 * changed. Returns the function that ends this.
 */
export function followSharedPages(): () => void {
  if (Date.now() - pulledAt >= PULL_EVERY_MS) {
    ombrel.share.pull().then(
      () => {
        pulledAt = Date.now()
      },
      // After a failure, the next visit to the screen tries again.
      () => {},
    )
  }
  return ombrel.share.onChanged(() => void loadPages())
}
