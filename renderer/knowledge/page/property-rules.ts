/** These have places of their own: the title in the list, the tags above the properties. */
const HIDDEN_PROPS = ['title', 'name', 'tags']

export const isHidden = (key: string) => HIDDEN_PROPS.includes(key.toLowerCase())

/** Leaves out what can't be part of a key. */
export const keyOf = (typed: string) => typed.replace(/[^A-Za-z0-9_-]/g, '')

/** Which of the known keys may be set is the core's business. */
export const isNewKey = (key: string) => /^[A-Za-z][\w-]{0,30}$/.test(key) && !isHidden(key)
