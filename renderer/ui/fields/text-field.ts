/** Finds where one writes: what keys do elsewhere, they leave alone there. */
export const TEXT_FIELD = 'input:not([type=checkbox], [type=radio]), textarea, [contenteditable=true]'
