/** The colours of notes, which also tell kinds of things apart. */
export const NOTE_COLORS = ['bg-note-0', 'bg-note-1', 'bg-note-2', 'bg-note-3', 'bg-note-4']
