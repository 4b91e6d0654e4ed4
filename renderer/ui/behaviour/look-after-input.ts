import { keepFocus } from './keep-focus.ts'
import { ignoreStrayClicks } from './stray-clicks.ts'
import { ignoreStrayDrops } from './stray-drops.ts'

/** Begins to correct what browsers do with the keyboard's focus, double clicks and dropped files, for as long as the page lives. */
export function lookAfterInput(): void {
  keepFocus()
  ignoreStrayClicks()
  ignoreStrayDrops()
}
