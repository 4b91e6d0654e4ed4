import type { Ombrel } from '../bridge/ombrel.ts'

declare global {
  interface Window {
    ombrel: Ombrel
  }
}

/** The only way from a page to the core; the window's bridge script puts it there before the page runs. */
export const ombrel: Ombrel = window.ombrel
