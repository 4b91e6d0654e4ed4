import type { Ombrel } from '../bridge/ombrel.ts'

declare global {
  interface Window {
    ombrel: Ombrel
  }
}

/** The bridge: the only way from a page to the core. A script of the window creates it before the page runs. */
export const ombrel: Ombrel = window.ombrel
