// Dialogs of the system.

export interface DialogRequests {
  /** Lets the user choose files. `title` says what they are for. */
  'dialog:pickFiles': (title: string) => string[]
}
