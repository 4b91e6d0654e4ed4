// The keys of Ombrel's shortcuts that work in every application. What they do is connected in `app/start.ts`, and for `ASK_KEYS` in
// `dictation/dictation.ts`.

/** Start a recording, or show the one that is running. */
export const RECORD_KEYS = 'Control+M'
/** Take a snap, a picture of a part of the screen. */
export const SNAP_KEYS = 'Control+S'
/** Open the command palette. */
export const PALETTE_KEYS = 'CommandOrControl+Shift+Space'
/** Start a dictation whose text is sent to the chat as a question. */
export const ASK_KEYS = 'Control+Space'
