/** The colours of the notes on the sticky pad. Labels for kinds of pages have them too. */
export const NOTE_COLORS = ['bg-note-0', 'bg-note-1', 'bg-note-2', 'bg-note-3', 'bg-note-4']
