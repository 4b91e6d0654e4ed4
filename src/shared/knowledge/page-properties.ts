/**
 * What the user may set in the front matter of a page. Title and tags have requests of their own, and the rest is kept
 * by whoever wrote it there.
 */
export const SETTABLE_PROPERTIES =
  'type source expires status owner due priority aliases summary project person company url date'.split(' ')

export const isSettable = (key: string) => SETTABLE_PROPERTIES.includes(key.toLowerCase())
