/** Selects all elements in which the user can write. Shortcuts that consist of letters must not act there. */
export const TEXT_FIELD = 'input:not([type=checkbox], [type=radio]), textarea, [contenteditable=true]'
