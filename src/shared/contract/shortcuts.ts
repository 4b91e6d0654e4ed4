export interface ShortcutRequests {
  /** Ombrel's keyboard shortcuts that don't work in other applications because another program uses them. */
  'shortcuts:heldByOthers': () => string[]
}
